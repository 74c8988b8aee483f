import { goToPlace } from './go-to-place.ts'

/** Goes to the heading that a link in the same text names as GitHub does: "2. What's new" by "2-whats-new". */
export function goToHeading(from: Element, address: string): void {
  const wanted = decode(address).toLowerCase()
  goToPlace(from, (text) => {
    const seen = new Map<string, number>()
    for (const heading of text.querySelectorAll<HTMLElement>('h1, h2, h3, h4, h5, h6')) {
      const name = nameOf(heading.textContent)
      const count = seen.get(name) ?? 0
      seen.set(name, count + 1)
      if (wanted !== (count ? `${name}-${count}` : name)) continue
      // Lets the heading take the focus, so that the next Tab key goes on from there.
      heading.tabIndex = -1
      return heading
    }
    return undefined
  })
}

const nameOf = (heading: string) =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc} -]/gu, '')
    .replaceAll(' ', '-')

function decode(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
