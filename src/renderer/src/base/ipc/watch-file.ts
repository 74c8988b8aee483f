import { ipcClient } from './ipc-client.ts'
import { orFailed } from './or-failed.ts'

/**
 * Reads a file and says whether it could. `hasChanged` is undefined after the connection broke, since the file may have
 * changed meanwhile.
 */
export type ReadFile = (hasChanged: boolean | undefined) => Promise<boolean>

/**
 * A file that could not be read is tried again after this time: some programs remove a file before they write it anew, and
 * one that is gone cannot be watched.
 */
const LOOK_AGAIN_MS = 2000

/** How many users each path has. The host watches a path only once, so the watch may end only with the last of them. */
const watching = new Map<string, number>()

/** Reads a file of this machine now and after each change on disk, until the answered function is called. */
export function watchFile(path: string, read: ReadFile): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const look = async (hasChanged: boolean | undefined) => {
    clearTimeout(timer)
    // Watched before it is read, so that no change falls between the two.
    await orFailed(() => ipcClient.invoke('FsService.watchFile', { path }))
    if (isOver || (await read(hasChanged)) || isOver) return
    timer = setTimeout(look, LOOK_AGAIN_MS, true)
  }
  const stopListening = ipcClient.on('FsService.fileChanged', (changed) => {
    if (changed.path === path) void look(true)
  })
  // When the connection breaks, the host stops watching. A request that is made now waits until the page is connected again.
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
