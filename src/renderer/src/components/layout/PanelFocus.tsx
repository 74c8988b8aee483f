import { useEffect } from 'react'
import { useUIStore } from '../../stores/ui-store.ts'
import { focusComposer } from '../chat/composer/composer-field.ts'
import { focusPlace, recentPlaces } from '../ui/focus-places.ts'

/** Within a panel at the side: when it goes with the focus in it, the keyboard goes on from a sensible place. */
export function PanelFocus() {
  useEffect(() => moveLostFocus, [])
  return null
}

function moveLostFocus(): void {
  // Perhaps the whole page has gone, and the next one takes the focus.
  if (document.activeElement !== document.body || !document.querySelector('.ui-conversation')) return
  const { previewPanelOpen, detailPanelOpen } = useUIStore.getState()
  // The panel has made room for what was opened from it.
  if (previewPanelOpen || detailPanelOpen) document.querySelector<HTMLElement>('.window-panel')?.focus()
  else if (!focusPlace(recentPlaces())) focusComposer()
}
