import type { UIState } from '../../stores/ui-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { type FileName, keyOf } from './file-name.ts'
import { leaveFile } from './open-files.ts'

/** A file also counts as shown while another page covers the panel, since the user comes back to it. */
export function isShown(
  file: FileName,
  { previewPanelOpen, previewPanelState }: Pick<UIState, 'previewPanelOpen' | 'previewPanelState'>,
): boolean {
  return previewPanelOpen && previewPanelState !== null && keyOf(previewPanelState) === keyOf(file)
}

/** Called by the panel's close button. With unsaved edits the panel stays until the user has said what becomes of them. */
export function leavePreview(): void {
  const { previewPanelState: file, closePreviewPanel } = useUIStore.getState()
  const leave = () => {
    // While the user was asked, an agent may have opened another file in the panel. That one stays.
    if (!file || isShown(file, useUIStore.getState())) closePreviewPanel()
  }
  if (file) leaveFile(file, leave)
  else leave()
}
