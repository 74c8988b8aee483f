import { ipcClient } from './ipc-client.ts'
import { orFailed } from './or-failed.ts'

/** Reads a file and says whether it could. After a connection that broke nobody knows whether it has changed meanwhile. */
export type ReadFile = (hasChanged: boolean | undefined) => Promise<boolean>

/** Some programs remove a file before they write it anew, and one that is gone cannot be watched. */
const LOOK_AGAIN_MS = 2000

/** How many need a path. The host watches each once, and the first who no longer needs it would end that for all. */
const watching = new Map<string, number>()

/** Reads a file of this machine now and after each change on disk, until the answered function is called. */
export function watchFile(path: string, read: ReadFile): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const look = async (hasChanged: boolean | undefined) => {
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
    if (status === 'connecting') void look(undefined)
  })
  count(path, 1)
  void look(false)
  return () => {
    if (isOver) return
    isOver = true
    clearTimeout(timer)
    stopListening()
    stopFollowing()
    if (!count(path, -1)) void orFailed(() => ipcClient.invoke('FsService.unwatchFile', { path }))
  }
}

function count(path: string, more: number): number {
  const users = (watching.get(path) ?? 0) + more
  if (users) watching.set(path, users)
  else watching.delete(path)
  return users
}
