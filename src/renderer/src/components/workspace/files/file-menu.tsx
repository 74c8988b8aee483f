import { Copy, FilePlus, FolderPlus, type LucideIcon, Pencil, Trash2 } from 'lucide-react'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { texts } from '../../../locales/texts.ts'
import type { MenuEntries } from '../../ui/menu-entries.ts'
import type { EntryRow } from './file-tree.ts'

export interface FileActions {
  create(folder: EntryRow, type: DirEntry['type']): void
  rename(row: EntryRow): void
  copy(row: EntryRow): void
  remove(row: EntryRow): void
  /** Further commands for the files of a server, which stand first in the menu. */
  more?: ((row: EntryRow, run: Run) => MenuEntries) | undefined
}

/** Runs an action at the right moment, such as once the menu has closed. */
export type Run = (action: () => void) => void

/** What can be done with one entry of the tree. */
export function fileMenu(
  row: EntryRow,
  { create, rename, copy, remove, more }: FileActions,
  run: Run,
): MenuEntries {
  const t = texts.getFixedT(null, ['tavrin', 'common'])
  const command = (label: string, Icon: LucideIcon, action: () => void) => ({
    label,
    icon: <Icon aria-hidden />,
    onSelect: () => run(action),
  })
  const canCreate = row.entry.type === 'directory' && !row.isIgnored
  const first = [
    ...(more?.(row, run) ?? []),
    canCreate && command(t('fileTree.newFile'), FilePlus, () => create(row, 'file')),
    canCreate && command(t('fileTree.newFolder'), FolderPlus, () => create(row, 'directory')),
  ]
  if (row.depth < 0) return first
  return [
    ...first,
    canCreate && { type: 'rule' },
    { ...command(t('common:action.rename'), Pencil, () => rename(row)), shortcut: 'F2' },
    command(t('common:action.copyPath'), Copy, () => copy(row)),
    { type: 'rule' },
    {
      ...command(t('common:action.delete'), Trash2, () => remove(row)),
      shortcut: 'Delete',
      destructive: true,
    },
  ]
}
