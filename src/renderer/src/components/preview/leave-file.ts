import type { UIState } from '../../stores/ui-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { type FileName, keyOf } from './file-name.ts'
import { leaveFile } from './open-files.ts'

/** Also while another page covers it, from which the user comes back to it. */
export function isShown(
  file: FileName,
  { previewPanelOpen, previewPanelState }: Pick<UIState, 'previewPanelOpen' | 'previewPanelState'>,
): boolean {
  return previewPanelOpen && previewPanelState !== null && keyOf(previewPanelState) === keyOf(file)
}

/** By the panel's own button: with unsaved edits it stays until the user has said what becomes of them. */
export function leavePreview(): void {
  const { previewPanelState: file, closePreviewPanel } = useUIStore.getState()
  const leave = () => {
    // By then an agent may have opened another file in its place.
    if (!file || isShown(file, useUIStore.getState())) closePreviewPanel()
  }
  if (file) leaveFile(file, leave)
  else leave()
}
