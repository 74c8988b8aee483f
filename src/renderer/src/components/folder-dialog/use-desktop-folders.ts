import { useCallback, useEffect, useState } from 'react'
import type { DesktopDirectory } from '#shared/services/fs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isSamePath } from './working-folder.ts'

/** The desktop itself and what lies on it. A list that cannot be read is an empty one: there are other ways to a folder. */
export function useDesktopFolders() {
  const [folders, setFolders] = useState<DesktopDirectory[]>()
  const load = useCallback(async () => {
    setFolders(undefined)
    setFolders(await listDesktopFolders())
  }, [])
  useEffect(() => void load(), [load])
  return { folders, refresh: load }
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
