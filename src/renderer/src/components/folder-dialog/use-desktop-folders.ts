import { useCallback, useEffect, useState } from 'react'
import type { DesktopDirectory } from '#shared/services/fs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isSamePath } from './working-folder.ts'

/**
 * The folders of the last opening are shown at once. If they came late each time, they would push the rest of the dialog
 * down.
 */
let lastSeen: DesktopDirectory[] | undefined

/** The desktop itself and what lies on it. A list that cannot be read is an empty one: there are other ways to a folder. */
export function useDesktopFolders() {
  const [folders, setFolders] = useState(lastSeen)
  const [isRefreshing, setRefreshing] = useState(false)
  const load = useCallback(async () => {
    lastSeen = await listDesktopFolders()
    setFolders(lastSeen)
  }, [])
  useEffect(() => void load(), [load])
  const refresh = async () => {
    setRefreshing(true)
    await load()
    setRefreshing(false)
  }
  return { folders, isRefreshing, refresh }
}

async function listDesktopFolders(): Promise<DesktopDirectory[]> {
  try {
    const answer = await ipcClient.invoke('FsService.listDesktopDirectories')
    if ('error' in answer) return []
    return answer.directories.filter(
      ({ path }, index, all) => all.findIndex((other) => isSamePath(other.path, path)) === index,
    )
  } catch (error) {
    console.error('[Folders] The desktop could not be listed:', error)
    return []
  }
}
