const MOST = 7

/** The pages to offer: as many on each side of the current one as there is room for. */
export function pageNumbers(page: number, count: number): number[] {
  const first = Math.max(1, Math.min(page - 3, count - MOST + 1))
  return Array.from({ length: Math.min(MOST, count) }, (_, place) => first + place)
}
