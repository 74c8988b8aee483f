/**
 * The entries of a folder on their way to the page: two texts, since 50,000 objects with a path each would hold up
 * both sides for a quarter of a second.
 */
import type { DirEntry, PackedFolder } from './services/file-operations.ts'

export const packFolder = (start: string, entries: Pick<DirEntry, 'name' | 'type'>[]): PackedFolder => ({
  start,
  names: entries.map(({ name, type }) => (type === 'directory' ? 'd' : 'f') + name).join('/'),
})

export function unpackFolder({ start, names }: PackedFolder): DirEntry[] {
  if (!names) return []
  return names.split('/').map((entry) => {
    const name = entry.slice(1)
    return { name, type: entry.startsWith('d') ? 'directory' : 'file', path: start + name }
  })
}
