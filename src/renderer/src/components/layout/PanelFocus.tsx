import { useEffect } from 'react'
import { useUIStore } from '../../stores/ui-store.ts'
import { focusComposer } from '../chat/composer/composer-field.ts'
import { focusPlace, recentPlaces } from '../ui/focus-places.ts'

/** Stands within a side panel: when the panel goes with the focus in it, the keyboard goes on from a sensible place. */
export function PanelFocus() {
  useEffect(() => moveLostFocus, [])
  return null
}

function moveLostFocus(): void {
  // If the whole conversation page has gone, the next page takes the focus.
  if (document.activeElement !== document.body || !document.querySelector('.ui-conversation')) return
  const { previewPanelOpen, detailPanelOpen } = useUIStore.getState()
  // Another panel that was opened from the closed one now stands in its place, and gets the focus.
  if (previewPanelOpen || detailPanelOpen) document.querySelector<HTMLElement>('.window-panel')?.focus()
  else if (!focusPlace(recentPlaces())) focusComposer()
}
