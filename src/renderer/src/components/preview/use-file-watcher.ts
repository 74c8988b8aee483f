import { useEffect } from 'react'
import { type FileName, keyOf } from './file-name.ts'
import { type OpenFile, useOpenFiles } from './open-files.ts'
import { showFile } from './show-file.ts'

/** The file as the disk has it, or as the user has changed it; nothing until the first look at it has begun. */
export function useFileWatcher(
  { filePath, sshConnectionId }: FileName,
  readsBytes: boolean,
): OpenFile | undefined {
  useEffect(
    () => (filePath ? showFile({ filePath, sshConnectionId }, readsBytes) : undefined),
    [filePath, sshConnectionId, readsBytes],
  )
  return useOpenFiles((files) => files[keyOf({ filePath, sshConnectionId })])
}
