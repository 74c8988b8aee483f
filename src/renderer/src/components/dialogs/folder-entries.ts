/** What the file dialog shows of a folder, and how a name is found or completed in it. */
import type { DirEntry } from '#shared/services/file-operations.ts'
import type { FileFilter } from '#shared/services/fs.ts'
import { sortInSlices } from '../../base/sort-in-slices.ts'

/** Folders first. */
export function sortEntries(entries: DirEntry[], order: Intl.Collator): Promise<DirEntry[]> {
  return sortInSlices(entries, (a, b) =>
    a.type === b.type ? order.compare(a.name, b.name) : a.type === 'directory' ? -1 : 1,
  )
}

export function selectEntries(
  entries: DirEntry[],
  { foldersOnly, showsHidden, filter }: { foldersOnly: boolean; showsHidden: boolean; filter?: FileFilter },
): DirEntry[] {
  return entries.filter(
    ({ name, type }) =>
      (showsHidden || !name.startsWith('.')) &&
      (type === 'directory' || (!foldersOnly && fits(name, filter))),
  )
}

function fits(name: string, filter?: FileFilter): boolean {
  if (!filter || filter.extensions.includes('*')) return true
  const lowered = name.toLowerCase()
  return filter.extensions.some((extension) => lowered.endsWith(`.${extension.toLowerCase()}`))
}

/** A name without an ending gets that of the chosen type, as people leave it out. */
export function completeName(name: string, filter?: FileFilter): string {
  const [extension] = filter?.extensions ?? []
  return !extension || extension === '*' || /[^.]\.[^.]+$/.test(name) ? name : `${name}.${extension}`
}

const TYPING_PAUSE_MS = 800

/** Adds a key to what was typed in the list, or begins anew after a longer pause. */
export function addTyped(
  typed: { text: string; at: number },
  press: { key: string; timeStamp: number },
): string {
  const isNew = press.timeStamp - typed.at > TYPING_PAUSE_MS
  typed.text = (isNew ? '' : typed.text) + press.key
  typed.at = press.timeStamp
  return typed.text
}

/** Typing in the list: the next entry that begins so. One letter again and again walks through its entries. */
export function findByTyping(entries: { name: string }[], typed: string, current: number): number {
  const isRepeated = typed.length > 1 && [...typed].every((letter) => letter === typed[0])
  const prefix = (isRepeated ? typed.slice(0, 1) : typed).toLowerCase()
  const first = typed.length === 1 || isRepeated ? current + 1 : Math.max(current, 0)
  for (let step = 0; step < entries.length; step++) {
    const index = (first + step) % entries.length
    if (entries[index]?.name.toLowerCase().startsWith(prefix)) return index
  }
  return current
}

/** On macOS and Windows "Notes.txt" and "notes.txt" are one file. */
export function isSameName(one: string, other: string): boolean {
  const ignoresCase = !navigator.userAgent.includes('Linux')
  return ignoresCase ? one.toLowerCase() === other.toLowerCase() : one === other
}
