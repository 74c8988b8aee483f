import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { DirEntry } from '#shared/services/file-operations.ts'

interface ListRequest {
  path: string
  followsLinks?: boolean
}

export async function listDir({ path, followsLinks }: ListRequest): Promise<DirEntry[]> {
  const found = await readdir(path, { withFileTypes: true })
  // Joined once: for a folder of 50,000 files that would take longer than reading it.
  const start = join(path, '-').slice(0, -1)
  const entries = found.map((entry): DirEntry => {
    const type = entry.isDirectory() ? 'directory' : 'file'
    return { name: entry.name, type, path: start + entry.name }
  })
  const links = entries.filter((_, index) => followsLinks && found[index]?.isSymbolicLink())
  await Promise.all(links.map(followLink))
  return entries
}

async function followLink(link: DirEntry): Promise<void> {
  // One that leads nowhere is still there to be seen.
  const target = await stat(link.path).catch(() => null)
  if (target?.isDirectory()) link.type = 'directory'
}
