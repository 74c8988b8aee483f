import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk, FolderEntry } from './disk.ts'

/**
 * Removes a file, or a folder with all that is in it, one entry after the other. For servers that run no commands. What
 * links lead to stays.
 */
export async function removeEntry(disk: Disk, path: string): Promise<void> {
  try {
    // Tried first: of a link, `unlink` removes only the link itself, even where the server calls it a folder.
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
