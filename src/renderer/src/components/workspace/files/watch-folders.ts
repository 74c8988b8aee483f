import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { orFailed } from '../../../base/ipc/or-failed.ts'
import { onServerFileChanged, type SessionPlace } from '../../../base/ipc/session-files.ts'

/** Agents change many files in a row. */
const QUIET_MS = 300

export interface FolderWatch {
  /** These and no others from now on. */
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
    // A connection that breaks takes the host's watches with it. What is asked now waits for the next one.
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
    // Something may have changed since they were listed.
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

/** Nobody watches the folders of a server: they are looked at after each change from here, and when the user comes back. */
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
