/**
 * A folder as the file dialog shows it. Unlike `FsService.listDir` it looks where links lead: a linked project
 * folder is a folder to the user.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { OrFailed } from '#shared/answers.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'

export async function listFolder({ path }: { path: string }): Promise<OrFailed<DirEntry[]>> {
  try {
    const entries = await readdir(path, { withFileTypes: true })
    return await Promise.all(
      entries.map(async (entry): Promise<DirEntry> => {
        const target = join(path, entry.name)
        const isFolder = entry.isSymbolicLink() ? await leadsToFolder(target) : entry.isDirectory()
        return { name: entry.name, type: isFolder ? 'directory' : 'file', path: target }
      }),
    )
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    return { error: message, code }
  }
}

async function leadsToFolder(path: string): Promise<boolean> {
  // A link that leads nowhere is still there to be seen.
  const target = await stat(path).catch(() => null)
  return target?.isDirectory() ?? false
}
