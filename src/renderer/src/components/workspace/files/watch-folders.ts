import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { orFailed } from '../../../base/ipc/or-failed.ts'
import { onServerFileChanged, type SessionPlace } from '../../../base/ipc/session-files.ts'

/** Agents change many files in a row, so folders are listed again once this long nothing has changed. */
const QUIET_MS = 300

export interface FolderWatch {
  /** Watches these folders and no others from now on. */
  follow(folders: Iterable<string>): void
  stop(): void
}

/** Tells of each folder in which something has come, gone or changed its name. */
export function watchFolders(
  { sshConnectionId }: SessionPlace,
  onChange: (folder: string) => void,
): FolderWatch {
  return sshConnectionId ? watchServer(sshConnectionId, onChange) : watchHere(onChange)
}

function watchHere(onChange: (folder: string) => void): FolderWatch {
  let followed = new Set<string>()
  const watch = (path: string) => void orFailed(() => ipcClient.invoke('FsService.watchFile', { path }))
  const unwatch = (path: string) => void orFailed(() => ipcClient.invoke('FsService.unwatchFile', { path }))
  const stops = [
    ipcClient.on('FsService.fileChanged', ({ path }) => followed.has(path) && onChange(path)),
    // When the connection breaks, the host ends its watches. Requests that are made while it connects wait for the new
    // connection.
    ipcClient.onStatus((status) => {
      if (status !== 'connecting') return
      followed.forEach(watch)
      followed.forEach(onChange)
    }),
  ]
  const follow = (folders: Iterable<string>) => {
    const next = new Set(folders)
    followed.difference(next).forEach(unwatch)
    const added = next.difference(followed)
    followed = next
    added.forEach(watch)
    // Newly watched folders are listed again, since they may have changed before the watch began.
    added.forEach(onChange)
  }
  return {
    follow,
    stop() {
      follow([])
      for (const stop of stops) stop()
    },
  }
}

/**
 * Nothing tells of changes in a server's folders. They are listed again after each change from here, and when the user comes
 * back to the window.
 */
function watchServer(connectionId: string, onChange: (folder: string) => void): FolderWatch {
  let followed: string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const look = () => followed.forEach(onChange)
  const lookSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(look, QUIET_MS)
  }
  const stopListening = onServerFileChanged((changedId) => changedId === connectionId && lookSoon())
  addEventListener('focus', lookSoon)
  return {
    follow(folders) {
      followed = [...folders]
    },
    stop() {
      clearTimeout(timer)
      stopListening()
      removeEventListener('focus', lookSoon)
    },
  }
}
