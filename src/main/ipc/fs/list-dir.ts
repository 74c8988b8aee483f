/*
 * Lists a folder and packs its entries, each with its name and whether it is a directory or a
 * file. With `followsLinks`, a link takes the type of what it leads to.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { packFolder } from '#shared/packed-folder.ts'
import type { DirEntry, PackedFolder } from '#shared/services/file-operations.ts'
import { type Entry, listEntries } from '../../list-entries.ts'

interface ListRequest {
  path: string
  followsLinks?: boolean
}

export async function listDir({ path, followsLinks }: ListRequest): Promise<PackedFolder> {
  const found = await listEntries(path)
  // Ends in exactly one separator, so that a name can follow directly: "/a" and "/a/" both become
  // "/a/", and "/" stays "/".
  const start = join(path, '-').slice(0, -1)
  const types = new Map<Entry, DirEntry['type']>()
  const links = found.filter((entry) => followsLinks && entry.isSymbolicLink())
  await Promise.all(links.map(async (link) => types.set(link, await typeBehind(start + link.name))))
  return packFolder(
    start,
    found.map((entry) => ({
      name: entry.name,
      type: types.get(entry) ?? (entry.isDirectory() ? 'directory' : 'file'),
    })),
  )
}

async function typeBehind(link: string): Promise<DirEntry['type']> {
  // A link that leads nowhere is listed, too.
  const target = await stat(link).catch(() => null)
  return target?.isDirectory() ? 'directory' : 'file'
}
