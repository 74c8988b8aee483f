import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { unpackFolder } from '#shared/packed-folder.ts'
import { type SessionPlace, sessionFiles } from '../../../base/ipc/session-files.ts'
import { sortEntries } from '../../dialogs/folder-entries.ts'
import { folderFailure } from '../../dialogs/folder-failure.ts'
import { type FileTree, type Folder, putFolder, setOpen, updateFolder } from './file-tree.ts'
import { type FolderWatch, watchFolders } from './watch-folders.ts'

/** The folders that have been listed, as the disk has them. */
export function useFileTree(root: string, sshConnectionId: string | undefined) {
  const place = useMemo(() => ({ sshConnectionId }), [sshConnectionId])
  const [tree, setTree] = useState<FileTree>(new Map())
  const [failure, setFailure] = useState<string>()
  const [isLoading, setLoading] = useState(false)
  const wishes = useRef(0)

  const loadRoot = useCallback(async () => {
    setLoading(true)
    setFailure(undefined)
    const wish = ++wishes.current
    const folder = await loadDir(place, root, wish)
    if (folder.failure === undefined) setTree((known) => putFolder(known, root, folder))
    setFailure(folder.failure)
    setLoading(false)
    return folder.entries
  }, [place, root])

  useEffect(() => void loadRoot(), [loadRoot])

  const watch = useRef<FolderWatch>(undefined)
  useEffect(() => {
    const follow = async (path: string) => {
      const { entries, failure } = await loadDir(place, path, 0)
      if (failure === undefined) setTree((known) => updateFolder(known, path, entries))
    }
    watch.current = watchFolders(place, (path) => void follow(path))
    return () => watch.current?.stop()
  }, [place])
  useEffect(() => watch.current?.follow(tree.keys()), [tree])

  return {
    place,
    tree,
    failure,
    isLoading,
    loadRoot,

    /** Lists a folder when it is opened for the first time. One that cannot be listed opens too, and says why. */
    async toggle(path: string) {
      const wish = ++wishes.current
      const known = tree.get(path)
      if (known) return setTree((current) => setOpen(current, path, !known.isOpen, wish))
      const folder = await loadDir(place, path, wish)
      setTree((current) => putFolder(current, path, folder))
    },

    /** Answers why it stays closed, if it does. */
    async expand(path: string): Promise<string | undefined> {
      const wish = ++wishes.current
      if (tree.has(path)) return void setTree((current) => setOpen(current, path, true, wish))
      const folder = await loadDir(place, path, wish)
      if (folder.failure === undefined) setTree((current) => putFolder(current, path, folder))
      return folder.failure
    },

    /** After a change in it; answers what is there now. A folder that cannot be listed any more stays as it was. */
    async refreshDir(path: string) {
      if (path === root) return loadRoot()
      const folder = await loadDir(place, path, ++wishes.current)
      if (folder.failure === undefined) setTree((current) => putFolder(current, path, folder))
      return folder.entries
    },
  }
}

async function loadDir(place: SessionPlace, path: string, wish: number): Promise<Folder> {
  const answer = await sessionFiles(place)('listDir', { path, followsLinks: true }).catch(
    (error): Failed => ({ error: errorMessage(error) }),
  )
  if (answer.error !== undefined) return { entries: [], failure: folderFailure(answer), isOpen: true, wish }
  return { entries: await sortEntries(unpackFolder(answer), new Intl.Collator()), isOpen: true, wish }
}
