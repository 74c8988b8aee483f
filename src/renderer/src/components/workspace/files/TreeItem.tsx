import {
  Check,
  ChevronRight,
  Copy,
  File,
  Folder,
  FolderOpen,
  LoaderCircle,
  TriangleAlert,
} from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { iconOf } from './file-icons.ts'
import type { NoteRow, TreeRow } from './file-tree.ts'

const INDENT = 14

const NOTES = {
  loading: 'ssh:fileExplorer.loading',
  partial: 'ssh:fileExplorer.partial',
  more: 'ssh:fileExplorer.loadMore',
  empty: 'ssh:fileExplorer.empty',
} as const

interface TreeItemProps {
  row: TreeRow
  /** -1 for a row that is fading out with its closed folder. */
  index: number
  /** From the top of the list, in pixels. */
  top: number
  /** The Tab key enters the tree at this row. */
  isFirst: boolean
  /** Its menu is open. */
  hasMenu: boolean
  isCurrent: boolean
  /** Its path has just been copied. */
  isCopied: boolean
  /** The input that stands in place of the name while that is being typed. */
  field: ReactNode
  /** A row without an entry is for the name of a new folder. */
  isNewFolder: boolean
}

/** Has no handlers: the tree listens for all rows, so that scrolling draws only those that come into sight. */
export const TreeItem = memo(function TreeItem({
  row,
  index,
  top,
  isFirst,
  hasMenu,
  isCurrent,
  isCopied,
  field,
  isNewFolder,
}: TreeItemProps) {
  const { t } = useTranslation(['tavrin', 'ssh'])
  const { entry, depth, position, siblings, isOpen, note } = row
  const isFolder = entry ? entry.type === 'directory' : isNewFolder
  const canOpen = entry?.type === 'directory' && !row.isIgnored
  const words = note && note !== 'field' && note !== 'failure' ? t(NOTES[note]) : undefined
  const name = entry?.name ?? row.failure ?? words
  return (
    <div
      role="treeitem"
      tabIndex={isFirst ? 0 : -1}
      aria-label={name}
      aria-current={isCurrent || undefined}
      aria-level={depth + 1}
      aria-posinset={position}
      aria-setsize={siblings}
      aria-expanded={canOpen ? isOpen : undefined}
      title={field ? undefined : (entry?.path ?? name)}
      data-index={index}
      inert={index < 0}
      data-has-menu={hasMenu || undefined}
      data-kind={note && note !== 'field' ? note : isFolder ? 'folder' : 'file'}
      data-current={isCurrent || undefined}
      data-ignored={row.isIgnored || undefined}
      className="ui-row file-row"
      style={{ top }}
    >
      <div className="ui-row-main" style={{ paddingLeft: 4 + depth * INDENT }}>
        {canOpen ? <ChevronRight aria-hidden data-open={isOpen || undefined} /> : <span />}
        <EntryIcon name={entry?.name} isFolder={isFolder} isOpen={isOpen} note={note} />
        {field || <span className="truncate">{name}</span>}
      </div>
      {row.entry && !isFolder && !field && (
        <Button
          variant="ghost"
          size="sm"
          tabIndex={-1}
          className="under-pointer"
          aria-label={t('fileTree.copyPath')}
          title={t('fileTree.copyPath')}
          icon={isCopied ? <Check className="text-success" /> : <Copy />}
          data-icon-only
        />
      )}
    </div>
  )
})

interface EntryIconProps {
  name: string | undefined
  isFolder: boolean
  isOpen: boolean | undefined
  note: NoteRow['note'] | undefined
}

function EntryIcon({ name, isFolder, isOpen, note }: EntryIconProps) {
  if (note === 'failure') return <TriangleAlert aria-hidden className="text-danger" />
  if (note === 'loading') return <LoaderCircle aria-hidden className="ui-spinner" />
  // Without an icon, a note keeps its space, so that its text stands below the names.
  if (note && note !== 'field') return <span className="w-3.5 shrink-0" />
  if (isFolder) return isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />
  const { icon: Icon, colour } = name === undefined ? { icon: File } : iconOf(name)
  return <Icon aria-hidden className={colour} />
}
