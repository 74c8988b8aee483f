/**
 * Tells a screen reader, once and without taking the focus, what has happened elsewhere on the page. The words stand
 * in a closed shadow tree: a search in the page finds a text where it is shown, and not here as well.
 */

/** Time enough for a slow reader to fetch the text. */
const KEPT_MS = 5000
/** A region that has only just come is not listened to yet. */
const REGION_NOTICED_MS = 150
/** Ten minutes of speech. What is longer is read where it stands, and here would hold up the window. */
const LONGEST_ANNOUNCED = 10_000

let region: ShadowRoot | undefined

export function announce(text: string): void {
  region ??= createRegion()
  const line = document.createElement('p')
  line.textContent = text.slice(0, LONGEST_ANNOUNCED)
  setTimeout(() => region?.append(line), REGION_NOTICED_MS)
  setTimeout(() => line.remove(), KEPT_MS)
}

function createRegion(): ShadowRoot {
  const host = document.createElement('div')
  host.className = 'sr-only'
  // `aria-live` also keeps the region open to a screen reader while a dialog covers the page.
  host.setAttribute('aria-live', 'polite')
  document.body.append(host)
  return host.attachShadow({ mode: 'closed' })
}
