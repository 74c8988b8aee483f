/**
 * Gives the focus back when a layer above the page closes. What had it is often gone by then (the entry of a
 * menu that opened the dialog), so the page remembers the last few places and takes the newest that is left.
 */
import { useLayoutEffect, useRef } from 'react'

const REMEMBERED = 12
/** Layers stay in the document until they have faded out. */
const LEAVING = ':is(.ui-popup, .ui-dialog)[data-state="closed"]'
const places: WeakRef<HTMLElement>[] = []

// Modules of the page are also loaded by tests, which have no document.
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  places.unshift(new WeakRef(target))
  places.length = Math.min(places.length, REMEMBERED)
})

/** For `onCloseAutoFocus` of a layer that some button or key elsewhere has opened. */
export function useReturnFocus(isOpen: boolean): (event: Event) => void {
  const before = useRef<typeof places>([])
  useLayoutEffect(() => {
    if (!isOpen) return
    before.current = [...places]
    // A notice whose button has opened this layer hands the focus back to the page once it loses it: that
    // must be over before the layer takes it.
    const { activeElement } = document
    if (activeElement instanceof HTMLElement && activeElement.closest('.ui-toast')) activeElement.blur()
  }, [isOpen])

  return (event) => {
    event.preventDefault()
    for (const place of before.current) {
      const element = place.deref()
      if (!element?.isConnected || element.closest(LEAVING)) continue
      element.focus()
      if (document.activeElement === element) return
    }
  }
}
