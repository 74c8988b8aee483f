import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { DirEntry } from '#shared/services/file-operations.ts'

interface ListRequest {
  path: string
  followsLinks?: boolean
}

export async function listDir({ path, followsLinks }: ListRequest): Promise<DirEntry[]> {
  const entries = await readdir(path, { withFileTypes: true })
  return Promise.all(
    entries.map((entry): DirEntry | Promise<DirEntry> => {
      const found = { name: entry.name, path: join(path, entry.name) }
      if (followsLinks && entry.isSymbolicLink()) return followLink(found)
      return { ...found, type: entry.isDirectory() ? 'directory' : 'file' }
    }),
  )
}

async function followLink(link: { name: string; path: string }): Promise<DirEntry> {
  // One that leads nowhere is still there to be seen.
  const target = await stat(link.path).catch(() => null)
  return { ...link, type: target?.isDirectory() ? 'directory' : 'file' }
}
