import type { Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import type { FileName } from './file-name.ts'
import { followServerFile, type ReadFile } from './follow-server-file.ts'

/** Some programs remove a file before they write it anew, and one that is gone cannot be watched. */
const LOOK_AGAIN_MS = 2000

/** Reads the file now and after each change on disk, until the answered function is called. */
export function watchFile(name: FileName, read: ReadFile): () => void {
  if (name.sshConnectionId) return followServerFile(name, read)
  const path = name.filePath
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const look = async (hasChanged: boolean) => {
    clearTimeout(timer)
    // Watched first, so that no change falls between the two.
    await orFailed(() => ipcClient.invoke('FsService.watchFile', { path }))
    if (isOver || (await read(hasChanged)) || isOver) return
    timer = setTimeout(look, LOOK_AGAIN_MS, true)
  }
  const stopListening = ipcClient.on('FsService.fileChanged', (changed) => {
    if (changed.path === path) void look(true)
  })
  // A connection that breaks takes the host's watch with it. What is asked now waits for the next one.
  const stopFollowing = ipcClient.onStatus((status) => {
    if (status === 'connecting') void look(false)
  })
  void look(false)
  return () => {
    isOver = true
    clearTimeout(timer)
    stopListening()
    stopFollowing()
    void orFailed(() => ipcClient.invoke('FsService.unwatchFile', { path }))
  }
}

/** A connection that breaks is one more reason why a file cannot be had. */
export async function orFailed<Answer>(request: () => Promise<Answer>): Promise<Answer | Failed> {
  try {
    return await request()
  } catch (error) {
    return { error: errorMessage(error) }
  }
}
