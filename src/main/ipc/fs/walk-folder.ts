import { sep } from 'node:path'
import type { PathFilter } from '#shared/path-pattern.ts'
import { type Entry, listEntriesSync } from '../../list-entries.ts'
import { isPassedOver, VERSION_CONTROL } from './searched-files.ts'

/**
 * Shows `visit` what lies below a folder, in the order of the system, until it answers false; links are not followed.
 * Everything is read synchronously, on a thread of its own: that is twice as fast. Answers the folders that it has not
 * looked into although something wanted could lie there, but for those that are `closed`.
 */
export function walkFolder(
  root: string,
  filter: PathFilter,
  visit: (path: string, entry: Entry) => boolean,
  closed: string[],
): string[] {
  const notSearched: string[] = []
  const isClosed = (path: string) =>
    closed.some((folder) => folder.toLowerCase() === (root + sep + path).toLowerCase())
  walk('')
  return notSearched

  /** `folder` is relative to the root, and paths are joined as text: taking each apart costs as much as reading its file. */
  function walk(folder: string): boolean {
    for (const entry of listFolder(folder)) {
      const path = folder ? folder + sep + entry.name : entry.name
      if (!visit(path, entry)) return false
      if (!entry.isDirectory() || !filter.mayHold(path) || isClosed(path)) continue
      if (!isPassedOver(entry.name, filter)) {
        if (!walk(path)) return false
      } else if (!VERSION_CONTROL.has(entry.name)) notSearched.push(path)
    }
    return true
  }

  /** A folder that cannot be read, as it belongs to somebody else, does not end the search. */
  function listFolder(folder: string): Entry[] {
    try {
      return listEntriesSync(root + sep + folder)
    } catch {
      if (folder) notSearched.push(folder)
      return []
    }
  }
}
