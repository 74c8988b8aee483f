import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk, FolderEntry } from './disk.ts'

/** With all that is in it, one after the other, where no command can do it. What links lead to stays. */
export async function removeEntry(disk: Disk, path: string): Promise<void> {
  try {
    // First of all: of a link this takes nothing else, also where the server calls it a folder.
    return await disk.unlink(path)
  } catch (error) {
    const isFolder = await disk.isFolder(path).catch(unlessMissing)
    if (isFolder === null) return
    if (!isFolder) throw error
  }
  const entries: FolderEntry[] = []
  const folder = await disk.opendir(path)
  try {
    for (let part = await disk.readdir(folder); part; part = await disk.readdir(folder)) entries.push(...part)
  } finally {
    disk.close(folder).catch(() => undefined)
  }
  for (const { filename } of entries) await removeEntry(disk, posix.join(path, filename))
  await disk.rmdir(path)
}
