import { useSshStore } from '../../stores/ssh-store.ts'
import { previewFile } from '../../stores/ui/preview.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { moveEdits, useOpenFiles } from './open-files.ts'

/**
 * After the user has renamed a file or folder, open files there keep their edits under the new path. Saved under the old
 * one, they would make a second file.
 */
export function followRename(sshConnectionId: string | undefined, from: string, to: string): void {
  const move = (path: string) => pathAfterMove(path, from, to)
  for (const file of Object.values(useOpenFiles.getState())) {
    const filePath = file.sshConnectionId === sshConnectionId ? move(file.filePath) : undefined
    if (filePath !== undefined) moveEdits(file, { filePath, sshConnectionId })
  }
  if (sshConnectionId) useSshStore.getState().moveFiles(sshConnectionId, move)

  const { previewPanelState: shown, openFilePreview } = useUIStore.getState()
  const shownPath = shown && shown.sshConnectionId === sshConnectionId && move(shown.filePath)
  if (!shown || typeof shownPath !== 'string') return
  const isSameKind = previewFile(shownPath).viewerType === shown.viewerType
  openFilePreview(shownPath, isSameKind ? shown.viewMode : undefined, sshConnectionId)
}

/** The new path of a file after `from` was renamed to `to`; undefined for a file that is neither `from` nor below it. */
export function pathAfterMove(path: string, from: string, to: string): string | undefined {
  if (!path.startsWith(from)) return undefined
  const rest = path.slice(from.length)
  // On Linux a backslash is a letter like others.
  const isBelow = rest.startsWith('/') || (rest.startsWith('\\') && !path.startsWith('/'))
  return rest === '' || isBelow ? to + rest : undefined
}
