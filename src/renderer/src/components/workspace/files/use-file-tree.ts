import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Failed } from '#shared/answers.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { folderFailure } from '../../dialogs/folder-failure.ts'
import { type FileTree, type Folder, findOpenFolders, putFolder, setOpen, updateFolder } from './file-tree.ts'
import { listFolder, MOST_UNASKED } from './list-folder.ts'
import { type FolderWatch, watchFolders } from './watch-folders.ts'

type Listed = Folder & { failed?: Failed }

/** The folders that have been listed, as the disk has them. */
export function useFileTree(root: string, sshConnectionId: string | undefined) {
  const place = useMemo(() => ({ sshConnectionId }), [sshConnectionId])
  const [tree, setTree] = useState<FileTree>(new Map())
  const latest = useRef(tree)
  latest.current = tree
  /** Why the root cannot be listed. */
  const [failed, setFailed] = useState<Failed>()
  const [isLoading, setLoading] = useState(false)
  const wishes = useRef(0)

  const put = useCallback(
    (path: string, folder: Folder) => setTree((known) => putFolder(known, path, folder)),
    [],
  )
  /** `onPart` gets the first entries of a server's large folder while the rest is on its way. */
  const list = useCallback(
    async (
      path: string,
      { wish = 0, known, most = MOST_UNASKED, onPart }: ListOptions = {},
    ): Promise<Listed> => {
      let folder: Folder = { entries: [], isOpen: true, wish }
      for await (const part of listFolder(place, path, known, most)) {
        if (part.error !== undefined) {
          // A failure after the first entries is not shown: the entries are, and the user can ask for the rest again.
          if (onPart && folder.entries.length) break
          return { ...folder, failure: folderFailure(part), failed: part }
        }
        folder = { ...part, isOpen: true, wish, isLoading: part.hasMore }
        onPart?.(folder)
      }
      return { ...folder, isLoading: false }
    },
    [place],
  )
  const open = useCallback(
    (path: string, wish: number) => list(path, { wish, onPart: (folder) => put(path, folder) }),
    [list, put],
  )
  /** Lists a known folder again. If that fails, it stays as it was. */
  const look = useCallback(
    async (path: string) => {
      const most = Math.max(latest.current.get(path)?.entries.length ?? 0, MOST_UNASKED)
      const folder = await list(path, { most })
      if (!folder.failed) setTree((known) => updateFolder(known, path, folder))
      return folder
    },
    [list],
  )
  const loadRoot = useCallback(async () => {
    setLoading(true)
    setFailed(undefined)
    const isKnown = latest.current.has(root)
    const [folder] = await Promise.all([
      isKnown ? look(root) : open(root, ++wishes.current),
      ...findOpenFolders(latest.current, root).map(look),
    ])
    if (!isKnown && !folder.failed) put(root, folder)
    setFailed(folder.failed)
    setLoading(false)
    return folder.entries
  }, [look, open, put, root])

  useEffect(() => void loadRoot(), [loadRoot])

  const watch = useRef<FolderWatch>(undefined)
  useEffect(() => {
    watch.current = watchFolders(place, (path) => void look(path))
    return () => watch.current?.stop()
  }, [place, look])
  useEffect(() => watch.current?.follow(tree.keys()), [tree])

  return {
    place,
    tree,
    failed,
    isLoading,
    loadRoot,

    /** Lists a folder when it is opened for the first time. One that cannot be listed opens too, and says why. */
    async toggle(path: string) {
      const wish = ++wishes.current
      const known = tree.get(path)
      if (known && (known.isOpen || !known.failure))
        return setTree((current) => setOpen(current, path, !known.isOpen, wish))
      const listed = open(path, wish).then((folder) => put(path, folder))
      if (!place.sshConnectionId) return listed
      // The folder opens at once: on a slow line, the click would otherwise seem to have done nothing.
      put(path, { entries: [], isOpen: true, wish, isLoading: true })
    },

    /** Opens a folder. Answers why it stays closed, if it does. */
    async expand(path: string): Promise<string | undefined> {
      const wish = ++wishes.current
      if (latest.current.has(path)) return void setTree((current) => setOpen(current, path, true, wish))
      const folder = await open(path, wish)
      if (folder.failure === undefined) put(path, folder)
      return folder.failure
    },

    /** Fetches more entries of a server's folder. Answers why that failed, if it did. */
    async loadMore(path: string): Promise<string | undefined> {
      const before = tree.get(path)
      if (!before || before.isLoading) return undefined
      const { entries: known, wish } = before
      put(path, { ...before, isLoading: true })
      const folder = await list(path, { wish, known, most: known.length + MOST_UNASKED })
      put(path, folder.failure === undefined ? folder : before)
      return folder.failure
    },

    /** Lists a folder again after a change in it, and answers its entries. */
    async refreshDir(path: string) {
      return path === root ? loadRoot() : (await look(path)).entries
    },
  }
}

interface ListOptions {
  wish?: number
  /** The entries that are there already. */
  known?: DirEntry[]
  most?: number
  onPart?(folder: Folder): void
}
