/**
 * The last few elements that had the focus, for when the newest of them disappears. When a row was deleted, the focus goes
 * to the row beside it.
 */

interface Place {
  element: WeakRef<HTMLElement>
  row: Row | undefined
}

interface Row {
  element: WeakRef<Element>
  neighbours: WeakRef<Element>[]
  /** Which of the row's buttons had the focus. */
  button: number
}

type Places = Place[]

const REMEMBERED = 12
/** Dialogs and popups stay in the document until they have faded out. */
const LEAVING = ':is(.ui-popup, .ui-dialog)[data-state="closed"]'
/**
 * A click has mostly had its effect after this time. It takes longer where the host is asked first, so the page looks up to
 * `MOST_LOOKS` times whether the focus is lost.
 */
const ANSWERED_MS = 300
const MOST_LOOKS = 10

const places: Places = []

// Modules of the page are also loaded by tests, which have no document.
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.unshift({ element: new WeakRef(target), row: findRow(target) })
  places.length = Math.min(places.length, REMEMBERED)
})

// Many buttons disappear once they are pressed, such as Stop or the one that sends an answer, and take the focus with them.
globalThis.document?.addEventListener('click', ({ detail }) => {
  const isByKeyboard = detail === 0
  const [pressed] = places
  const look = (looks: number) => {
    const { activeElement } = document
    const button = pressed?.element.deref()
    // A command that was chosen in a menu may take its time, such as deleting a long conversation.
    const mayFollow = !button?.isConnected || (isByKeyboard && activeElement === button)
    if (mayFollow && looks < MOST_LOOKS) setTimeout(look, ANSWERED_MS, looks + 1)
    if (activeElement !== document.body) return
    // Brings the focus back for users of the keyboard who have not moved on since the click. With a mouse it may stay lost,
    // so that the arrow keys scroll the page.
    const isLost = isByKeyboard && places[0] === pressed
    if (isLost || isRowDeleted()) focusPlace(places)
  }
  setTimeout(look, ANSWERED_MS, 1)
})

// A shortcut of the window can also take the focus away, by closing the panel that had it.
globalThis.document?.addEventListener(
  'keydown',
  ({ key, ctrlKey, metaKey }) => {
    const isTyping = key.length === 1 && !ctrlKey && !metaKey
    if (isTyping || document.activeElement === document.body) return
    const [held] = places
    setTimeout(() => {
      const isLost = document.activeElement === document.body && places[0] === held
      // A field may also have given up the focus by itself, so that the next Escape is for the window.
      if (isLost && !held?.element.deref()?.isConnected) focusPlace(places)
    }, ANSWERED_MS)
  },
  true,
)

function findRow(target: HTMLElement): Row | undefined {
  const row = target.closest('li') ?? target.closest('.ui-row')
  const button = [...(row?.querySelectorAll('button') ?? [])].indexOf(target as HTMLButtonElement)
  const neighbours = [row?.nextElementSibling, row?.previousElementSibling].filter((found) => found != null)
  if (!row || button < 0) return undefined
  return {
    element: new WeakRef(row),
    neighbours: neighbours.map((neighbour) => new WeakRef(neighbour)),
    button,
  }
}

/** Whether the focus was lost with a deleted row, which may have been deleted from a menu. */
function isRowDeleted(): boolean {
  const gone = places.slice(
    0,
    places.findIndex(({ element }) => element.deref()?.isConnected),
  )
  return gone.some(({ row }) => row && isGone(row))
}

const isGone = ({ element }: Row) => !element.deref()?.isConnected

export const recentPlaces = (): Places => [...places]

/** Focuses the newest place that is left. Answers false when there is none. */
export function focusPlace(candidates: Places): boolean {
  return candidates.some(({ element, row }) => {
    const found = element.deref()
    if (found?.isConnected) return focus(found)
    // In a row that is still there, only the button has gone: the place before it is nearer than another row.
    if (!row || !isGone(row)) return false
    return row.neighbours.some((neighbour) => {
      const buttons = neighbour.deref()?.querySelectorAll('button')
      return focus(buttons?.[row.button] ?? buttons?.[0])
    })
  })
}

function focus(element: HTMLElement | undefined): boolean {
  if (!element?.isConnected || element.closest(LEAVING)) return false
  element.focus()
  return document.activeElement === element
}
