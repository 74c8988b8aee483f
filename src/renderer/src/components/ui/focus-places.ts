/** The last few places of the focus, for when the newest of them has gone with what it stood in. */

type Places = WeakRef<HTMLElement>[]

const REMEMBERED = 12
/** Layers stay in the document until they have faded out. */
const LEAVING = ':is(.ui-popup, .ui-dialog)[data-state="closed"]'
/** Within it the page has answered a click. */
const ANSWERED_MS = 300

const places: Places = []

// Modules of the page are also loaded by tests, which have no document.
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.unshift(new WeakRef(target))
  places.length = Math.min(places.length, REMEMBERED)
})

// Many a button is gone once it is pressed: Stop, or the one that sends an answer.
globalThis.document?.addEventListener('click', ({ detail }) => {
  const isByKeyboard = detail === 0
  if (!isByKeyboard) return
  const [pressed] = places
  setTimeout(() => {
    // Whoever has gone on since lost the focus with something else.
    if (document.activeElement === document.body && places[0] === pressed) focusPlace(places)
  }, ANSWERED_MS)
})

export const recentPlaces = (): Places => [...places]

/** The newest that is left. Answers no when there is none. */
export function focusPlace(candidates: Places): boolean {
  return [...candidates].some((place) => {
    const element = place.deref()
    if (!element?.isConnected || element.closest(LEAVING)) return false
    element.focus()
    return document.activeElement === element
  })
}
