/** Within a text, to the heading that a list of contents names as GitHub does: "2. What's new" by "2-whats-new". */
export function goToHeading(from: Element, address: string): void {
  const headings = from.closest('.prose')?.querySelectorAll<HTMLElement>('h1, h2, h3, h4, h5, h6') ?? []
  const wanted = decode(address).toLowerCase()
  const seen = new Map<string, number>()
  for (const heading of headings) {
    const name = nameOf(heading.textContent)
    const count = seen.get(name) ?? 0
    seen.set(name, count + 1)
    if (wanted !== (count ? `${name}-${count}` : name)) continue
    heading.scrollIntoView()
    // The next key begins from there.
    heading.tabIndex = -1
    heading.focus({ preventScroll: true })
    return
  }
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
