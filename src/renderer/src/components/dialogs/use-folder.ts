import { useCallback, useRef, useState } from 'react'
import { errorMessage } from '#shared/error-message.ts'
import { unpackFolder } from '#shared/packed-folder.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { sortEntries } from './folder-entries.ts'

export interface OpenFolder {
  path: string
  entries: DirEntry[]
  /** The name of the entry that is selected. */
  selected?: string
  /** Why the folder could not be read, and the system's name for that. */
  error?: string
  code?: string
}

export async function readFolder(path: string): Promise<OpenFolder> {
  try {
    const answer = await ipcClient.invoke('DialogService.listFolder', { path })
    const byNumber = new Intl.Collator(texts.language, { numeric: true, sensitivity: 'base' })
    if (answer.error === undefined)
      return { path, entries: await sortEntries(unpackFolder(answer), byNumber) }
    return { path, entries: [], error: answer.error, code: answer.code }
  } catch (error) {
    return { path, entries: [], error: errorMessage(error) }
  }
}

/**
 * The folder on the screen. The old one stays until the next has been read. Of several that were asked for, only the last is
 * shown.
 */
export function useFolder() {
  const [folder, setFolder] = useState<OpenFolder>()
  const [isReading, setReading] = useState(false)
  const wishes = useRef(0)

  const show = useCallback(async (find: () => Promise<OpenFolder>) => {
    const wish = ++wishes.current
    setReading(true)
    const found = await find()
    if (wish !== wishes.current) return
    setReading(false)
    setFolder(found)
  }, [])
  const select = useCallback((name: string) => {
    setFolder((current) => current && { ...current, selected: name })
  }, [])

  return { folder, isReading, show, select }
}
