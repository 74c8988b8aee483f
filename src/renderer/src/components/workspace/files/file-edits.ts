import type { Dispatch, SetStateAction } from 'react'
import { toast } from 'sonner'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { texts } from '../../../locales/texts.ts'
import { followRename } from '../../preview/follow-rename.ts'
import { confirm } from '../../ui/confirm.ts'
import { createEntry, deleteEntry, renameEntry } from './file-actions.ts'
import type { EntryRow } from './file-tree.ts'
import type { useFileTree } from './use-file-tree.ts'

/** The name that is being typed: that of an entry, or of a new one in a folder. There is one at most. */
export type Edit =
  | { renaming: EntryRow; newItemParent?: undefined; newItemType?: undefined }
  | { renaming?: undefined; newItemParent: string; newItemType: DirEntry['type'] }

/** The label of the field, and the name that it begins with. */
export function fieldOf({ renaming, newItemType }: Edit) {
  const t = texts.getFixedT(null, ['tavrin', 'common'])
  const isFolder = (renaming?.entry.type ?? newItemType) === 'directory'
  if (renaming) {
    const { name } = renaming.entry
    return { label: t('common:action.rename'), name, selectsAll: isFolder, isRename: true }
  }
  return isFolder
    ? { label: t('fileTree.newFolder'), name: 'new-folder', selectsAll: true, isRename: false }
    : { label: t('fileTree.newFile'), name: 'untitled', selectsAll: false, isRename: false }
}

interface FileEdits {
  files: Pick<ReturnType<typeof useFileTree>, 'place' | 'expand' | 'refreshDir'>
  edit: Edit | undefined
  setEdit: Dispatch<SetStateAction<Edit | undefined>>
  /** Focuses the row with this key, which is mostly its path, as soon as it is listed. */
  focusRow(key: string): void
}

/** What the user can change in the tree. */
export function fileEdits({ files: { place, expand, refreshDir }, edit, setEdit, focusRow }: FileEdits) {
  return {
    async create({ path }: EntryRow, newItemType: DirEntry['type']) {
      const problem = await expand(path)
      if (problem) toast.error(problem)
      else setEdit({ newItemParent: path, newItemType })
    },

    rename: (row: EntryRow) => setEdit({ renaming: row }),

    /** `byKey` says that a key was pressed: the keyboard then goes on from the row. */
    cancel(byKey: boolean) {
      if (byKey && edit) focusRow(edit.renaming ? edit.renaming.path : edit.newItemParent)
      setEdit(undefined)
    },

    /** Answers why the name cannot be given, or nothing when it has been. */
    async confirm(name: string): Promise<string | undefined> {
      if (!edit) return undefined
      const changed = edit.renaming
        ? await renameEntry(place, edit.renaming.entry, name)
        : await createEntry(place, edit.newItemParent, name, edit.newItemType)
      if (changed.error !== undefined) return changed.error
      if (edit.renaming) followRename(place.sshConnectionId, edit.renaming.path, changed.path)
      focusRow(changed.path)
      await refreshDir(edit.renaming ? edit.renaming.parent : edit.newItemParent)
      // The field closes only now, since it shows the new name until the folder is listed again.
      setEdit((current) => (current === edit ? undefined : current))
      return undefined
    },

    /** `next` is the key of the row that has the focus afterwards. */
    async remove({ entry, parent }: EntryRow, next: string | undefined) {
      const t = texts.getFixedT(null, 'tavrin')
      const type = t(entry.type === 'directory' ? 'fileTree.folder' : 'fileTree.file')
      const isSure = await confirm({
        title: t('fileTree.deleteConfirm', { type, name: entry.name }),
        description: t('fileTree.gone'),
        variant: 'destructive',
        confirmLabel: texts.t('action.delete'),
      })
      if (!isSure) return
      const { error } = await deleteEntry(place, entry)
      if (error !== undefined) return void toast.error(error)
      if (next !== undefined) focusRow(next)
      const left = await refreshDir(parent)
      // A name that is no valid text on the disk has no path that leads to it. Deleting it finds nothing and counts as done,
      // but the entry is still listed.
      const isLeft = left.some(({ path }) => path === entry.path)
      if (isLeft) toast.error(t('fileTree.notDeleted', { name: entry.name }))
    },
  }
}
