/** What becomes of the cells that a formula names when rows are taken out of a sheet. */

/** Rows that are taken out of a sheet, counted from 0 and in their order. */
export function createRemoval(removed: number[]) {
  /** How many of the removed rows lie before this one. */
  const countBefore = (row: number) => {
    let low = 0
    let high = removed.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((removed[middle] ?? 0) < row) low = middle + 1
      else high = middle
    }
    return low
  }
  const isRemoved = (row: number) => removed[countBefore(row)] === row
  const moveRow = (row: number) => row - countBefore(row)

  /** Where an area lies afterwards; nothing when all of it is gone. */
  const moveArea = (area: string): string | undefined => {
    const numbers = area.match(/\d+/g)?.map((digits) => Number(digits) - 1) ?? []
    const [first, last = first] = numbers
    if (first === undefined || last === undefined) return area
    const from = moveRow(first)
    const to = moveRow(last) - (isRemoved(last) ? 1 : 0)
    if (to < from) return undefined
    const moved = [from, to]
    return area.replace(/\d+/g, () => String((moved.shift() ?? 0) + 1))
  }
  return { isRemoved, moveRow, moveArea }
}

export type Removal = ReturnType<typeof createRemoval>
