/**
 * The listed folders of a tree, by their paths, and the rows that they make. Paths are taken as the host lists them
 * and never put together from a folder that somebody chose: "C:/x" is listed as "C:\x".
 */
import type { DirEntry } from '#shared/services/file-operations.ts'

export interface Folder {
  entries: DirEntry[]
  /** Why the folder could not be listed. */
  failure?: string | undefined
  isOpen: boolean
  /**
   * The number of the latest request to open or close the folder. When two listings overlap, the one for the later
   * request counts.
   */
  wish: number
  /** Not all entries of a server's folder are here yet. */
  hasMore?: boolean | undefined
  /** The folder is being listed, which may take long on a slow line. */
  isLoading?: boolean | undefined
}

export type FileTree = ReadonlyMap<string, Folder>

/** Folders that programs build or fetch, and that are often huge. */
const IGNORED_DIRS = new Set(
  (
    'node_modules .git .next .nuxt dist build out __pycache__ .venv venv .cache .idea .vscode target coverage ' +
    '.turbo .parcel-cache'
  ).split(' '),
)

const isIgnored = ({ name, type }: DirEntry) => type === 'directory' && IGNORED_DIRS.has(name)

/** Takes a listing in. The folders below begin closed, except those that the user has opened since it was asked for. */
export function putFolder(tree: FileTree, path: string, folder: Folder): FileTree {
  const old = tree.get(path)
  if (old && old.wish > folder.wish) return tree
  const next = new Map(tree).set(path, folder)
  const forget = (entries: DirEntry[]) => {
    for (const { path: below, type } of entries) {
      const known = type === 'directory' && below !== path ? next.get(below) : undefined
      if (!known) continue
      if (known.wish < folder.wish) next.delete(below)
      forget(known.entries)
    }
  }
  forget(old?.entries ?? [])
  return next
}

/** Takes in what has changed on the disk. Folders stay open or closed as they are, and only what is gone leaves the tree. */
export function updateFolder(
  tree: FileTree,
  path: string,
  { entries, hasMore }: Pick<Folder, 'entries' | 'hasMore'>,
): FileTree {
  const old = tree.get(path)
  if (!old) return tree
  const keyOf = (entry: DirEntry) => `${entry.type} ${entry.path}`
  const found = new Set(entries.map(keyOf))
  const gone = old.entries.filter((entry) => !found.has(keyOf(entry)))
  if (!gone.length && entries.length === old.entries.length && old.failure === undefined) return tree
  const next = new Map(tree).set(path, { ...old, entries, hasMore, failure: undefined })
  const forget = (entry: DirEntry) => {
    const below = next.get(entry.path)?.entries
    next.delete(entry.path)
    below?.forEach(forget)
  }
  for (const entry of gone) if (entry.path !== path) forget(entry)
  return next
}

export function setOpen(tree: FileTree, path: string, isOpen: boolean, wish: number): FileTree {
  const folder = tree.get(path)
  return folder ? new Map(tree).set(path, { ...folder, isOpen, wish }) : tree
}

/** The open folders that show within `path`, each after the one that it lies in. */
export function findOpenFolders(tree: FileTree, path: string): string[] {
  const { entries = [], isOpen } = tree.get(path) ?? {}
  if (!isOpen) return []
  return entries.flatMap(({ path: inner, type }) =>
    type === 'directory' && tree.get(inner)?.isOpen ? [inner, ...findOpenFolders(tree, inner)] : [],
  )
}

interface RowPlace {
  /** The entry's path, or that of the folder in which a field or a note stands. */
  path: string
  /** The folder in which the entry is listed. */
  parent: string
  /** 0 at the top. */
  depth: number
  /** Counted from 1, among as many as `siblings` says. */
  position: number
  siblings: number
}

export interface EntryRow extends RowPlace {
  entry: DirEntry
  isOpen: boolean
  isIgnored: boolean
  note?: undefined
  failure?: undefined
}

/** Stands for the root in the menu, since the root has no row in the tree. */
export const rootRow = (path: string): EntryRow => ({
  path,
  parent: path,
  depth: -1,
  position: 1,
  siblings: 1,
  entry: { name: '', path, type: 'directory' },
  isOpen: true,
  isIgnored: false,
})

/** "field" is for the name of a new entry, and "failure" says why a folder shows none. The others are for servers only. */
export type NoteRow = RowPlace & {
  entry?: undefined
  isOpen?: undefined
  isIgnored?: undefined
  note: 'field' | 'failure' | 'loading' | 'partial' | 'more' | 'empty'
  failure?: string
}

export type TreeRow = EntryRow | NoteRow

interface ShownTree {
  tree: FileTree
  root: string
  newItemParent?: string | undefined
  /** Lets folders such as `node_modules` open too: here the user looks around, and does not work on a project. */
  showsAll?: boolean | undefined
  /** The tree of a server, whose folders may take their time and come in parts. */
  isRemote?: boolean | undefined
}

export function listRows({ tree, root, newItemParent, showsAll, isRemote }: ShownTree): TreeRow[] {
  const rows: TreeRow[] = []
  const add = (parent: string, depth: number) => {
    const { entries, failure, hasMore, isLoading } = tree.get(parent) ?? { entries: [] }
    const hasField = newItemParent === parent
    const lines = hasField ? 1 : 0
    const siblings = entries.length + lines
    const addNote = (note: NoteRow['note'], more?: { failure: string }) =>
      rows.push({
        path: parent,
        parent,
        depth,
        position: siblings || 1,
        siblings: siblings || 1,
        note,
        ...more,
      })
    if (hasField) rows.push({ path: parent, parent, depth, position: 1, siblings, note: 'field' })
    if (failure) addNote('failure', { failure })
    // Entries come in order of their names, so a missing one would look as if it weren't there.
    if (isRemote && hasMore && !isLoading && !failure) addNote('partial')
    entries.forEach((entry, index) => {
      const { path } = entry
      const isOpen = entry.type === 'directory' && (tree.get(path)?.isOpen ?? false)
      const place = { path, parent, depth, position: index + lines + 1, siblings }
      rows.push({ ...place, entry, isOpen, isIgnored: !showsAll && isIgnored(entry) })
      if (isOpen) add(path, depth + 1)
    })
    if (!isRemote || failure) return
    if (isLoading) addNote('loading')
    else if (hasMore) addNote('more')
    else if (!siblings && tree.has(parent)) addNote('empty')
  }
  add(root, 0)
  return rows
}
