/**
 * Scrolls to where a link or mark within a text leads. A long text is drawn in steps: when the place is not there yet, this
 * waits until it is, unless the reader has turned to something else.
 */
export function goToPlace(
  from: Element,
  find: (text: Element) => HTMLElement | null | undefined,
  block: ScrollLogicalPosition = 'start',
): void {
  const text = from.closest('.prose')
  if (!text) return
  const go = () => {
    const place = find(text)
    place?.scrollIntoView({ block })
    place?.focus({ preventScroll: true })
    return place != null
  }
  if (go()) return

  const waiting = new AbortController()
  const stop = () => waiting.abort()
  const drawing = new MutationObserver(() => go() && stop())
  waiting.signal.addEventListener('abort', () => drawing.disconnect())
  for (const turn of ['pointerdown', 'keydown', 'wheel']) {
    addEventListener(turn, stop, { capture: true, passive: true, signal: waiting.signal })
  }
  drawing.observe(text, { childList: true, subtree: true })
}
