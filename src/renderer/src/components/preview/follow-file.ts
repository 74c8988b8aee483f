import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { onServerFileChanged } from '../../base/ipc/session-files.ts'
import { type ReadFile, watchFile } from '../../base/ipc/watch-file.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { type FileName, keyOf } from './file-name.ts'

/** Reads the file now and whenever it has changed, until the answered function is called. */
export const followFile = (name: FileName, read: ReadFile): (() => void) =>
  name.sshConnectionId ? followServerFile(name, read) : watchFile(name.filePath, read)

/**
 * Servers do not report changes to their files. So a file there is read again when this page has changed it, when an agent
 * or the user opens it once more, and when the user comes back to the window.
 */
function followServerFile(name: FileName, read: ReadFile): () => void {
  const key = keyOf(name)
  let mark: string | undefined
  const hasChanged = async () => {
    const { filePath: path, sshConnectionId: connectionId = '' } = name
    const now = await orFailed(() => ipcClient.invoke('SshService.markFile', { connectionId, path }))
    const isOther = now.error !== undefined || now.mark !== mark
    mark = now.error === undefined ? now.mark : undefined
    return isOther
  }
  const undoings = [
    onServerFileChanged((sshConnectionId, filePath) => {
      if (keyOf({ filePath, sshConnectionId }) !== key) return
      void hasChanged()
      void read(true)
    }),
    useUIStore.subscribe(({ previewPanelState: shown }, { previewPanelState: before }) => {
      if (shown && shown !== before && before && keyOf(shown) === key && keyOf(before) === key)
        void read(true)
    }),
  ]
  const comeBack = async () => {
    if (await hasChanged()) void read(true)
  }
  addEventListener('focus', comeBack)
  void hasChanged()
  void read(false)
  return () => {
    removeEventListener('focus', comeBack)
    for (const undo of undoings) undo()
  }
}
