/**
 * What all dialogs do alike, as the attributes of their content. The content stands inside the scrim: beside it, the
 * scrim could come back in front of a dialog that opens again while it still fades out, and nothing could be clicked.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { focusPlace, recentPlaces } from './focus-places.ts'
import { leaveEscapeToField } from './typing-keys.ts'

const DOUBLE_CLICK_MS = 500

export function useDialogLayer(isOpen: boolean) {
  const before = useRef<ReturnType<typeof recentPlaces>>([])
  const openedAt = useRef(0)
  const isOpenNow = useRef(false)
  useLayoutEffect(() => {
    if (!isOpen) return
    isOpenNow.current = true
    before.current = recentPlaces()
    openedAt.current = performance.now()
    // The cleanup also runs for a dialog that is taken away instead of closed.
    return () => {
      isOpenNow.current = false
    }
  }, [isOpen])

  return {
    onEscapeKeyDown: leaveEscapeToField,
    onKeyDownCapture: ignoreHeldEnter,

    /** Keeps the dialog open when a double click has opened it, whose second half comes after that. */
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
      // On a busy page `onCloseAutoFocus` comes late: by then the dialog may be open again with another question, or the
      // user has gone on to something else.
      const isLost = document.activeElement === document.body
      if (isLost && !isOpenNow.current) focusPlace(before.current)
    },
  }
}

function isNotice(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('.ui-toast') !== null
}

/** The key that has opened a dialog may still be held: only a new press answers it. */
function ignoreHeldEnter(event: KeyboardEvent) {
  const isWriting = event.target instanceof HTMLElement && event.target.matches('textarea, [contenteditable]')
  if (event.repeat && event.key === 'Enter' && !isWriting) event.preventDefault()
}
