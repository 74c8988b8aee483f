import { posix } from 'node:path'
import type { Disk, FolderEntry } from './disk.ts'

/** One entry after the other, where no command can do it. What links lead to stays. */
export async function removeFolder(disk: Disk, path: string): Promise<void> {
  const entries: FolderEntry[] = []
  const folder = await disk.opendir(path)
  try {
    for (let part = await disk.readdir(folder); part; part = await disk.readdir(folder)) entries.push(...part)
  } finally {
    disk.close(folder).catch(() => undefined)
  }
  for (const { filename } of entries) {
    const entry = posix.join(path, filename)
    const isFolder = await disk.isFolder(entry)
    await (isFolder ? removeFolder(disk, entry) : disk.unlink(entry))
  }
  await disk.rmdir(path)
}
