/** What all dialogs do alike, as the attributes of their content. */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { leaveEscapeToField } from './typing-keys.ts'

const REMEMBERED_PLACES = 12
const DOUBLE_CLICK_MS = 500
/** Layers stay in the document until they have faded out. */
const LEAVING = ':is(.ui-popup, .ui-dialog)[data-state="closed"]'
const places: WeakRef<HTMLElement>[] = []

// Modules of the page are also loaded by tests, which have no document.
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.unshift(new WeakRef(target))
  places.length = Math.min(places.length, REMEMBERED_PLACES)
})

export function useDialogLayer(isOpen: boolean) {
  const before = useRef<typeof places>([])
  const openedAt = useRef(0)
  useLayoutEffect(() => {
    if (!isOpen) return
    before.current = [...places]
    openedAt.current = performance.now()
  }, [isOpen])

  return {
    onEscapeKeyDown: leaveEscapeToField,
    onKeyDownCapture: ignoreHeldEnter,

    /** The second click of a double click comes after the first has opened the dialog. */
    onInteractOutside(event: Event) {
      const isDoubleClick = performance.now() - openedAt.current < DOUBLE_CLICK_MS
      if (isDoubleClick || isNotice(event.target)) event.preventDefault()
    },

    /**
     * What had the focus is often gone by now (the entry of a menu that opened the dialog), so the page
     * remembers the last few places and takes the newest that is left.
     */
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      focusFirstLeft(before.current)
    },
  }
}

/** For what has closed without having been a layer. Answers no when nothing is left of the last few places. */
export const focusLastPlace = () => focusFirstLeft([...places])

function focusFirstLeft(candidates: typeof places): boolean {
  return candidates.some((place) => {
    const element = place.deref()
    if (!element?.isConnected || element.closest(LEAVING)) return false
    element.focus()
    return document.activeElement === element
  })
}

function isNotice(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('.ui-toast') !== null
}

/** The key that has opened a dialog may still be held: only a new press answers it. */
function ignoreHeldEnter(event: KeyboardEvent) {
  const isWriting = event.target instanceof HTMLElement && event.target.matches('textarea, [contenteditable]')
  if (event.repeat && event.key === 'Enter' && !isWriting) event.preventDefault()
}
