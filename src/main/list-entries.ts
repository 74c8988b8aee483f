/**
 * What lies in a folder, each entry as what it is. On Windows Node calls everything with a "reparse point" a link, and
 * OneDrive gives one to each file and folder that it keeps.
 */
import { type Dirent, lstatSync, readdirSync, type Stats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'

export type Entry = Pick<Dirent, 'name' | 'parentPath' | 'isDirectory' | 'isFile' | 'isSymbolicLink'>

export async function listEntries(folder: string): Promise<Entry[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  return Promise.all(
    entries.map(async (entry) => {
      if (!entry.isSymbolicLink()) return entry
      const found = await lstat(join(folder, entry.name)).catch(() => undefined)
      return found ? asFound(entry, found) : entry
    }),
  )
}

/** Reads synchronously, for a thread of its own. */
export function listEntriesSync(folder: string): Entry[] {
  return readdirSync(folder, { withFileTypes: true }).map((entry) => {
    if (!entry.isSymbolicLink()) return entry
    try {
      return asFound(entry, lstatSync(folder + sep + entry.name))
    } catch {
      // The entry is gone, or lets nobody look.
      return entry
    }
  })
}

/** The entries at any depth, each folder before what lies in it. */
export async function listAllEntries(folder: string): Promise<Entry[]> {
  const found = await listEntries(folder)
  for (const entry of found) {
    if (!entry.isDirectory()) continue
    for (const inner of await listEntries(join(entry.parentPath, entry.name))) found.push(inner)
  }
  return found
}

const asFound = ({ name, parentPath }: Dirent, found: Stats): Entry =>
  Object.assign(found, { name, parentPath })
