import { Check, ChevronRight, Copy, File, Folder, FolderOpen, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { iconOf } from './file-icons.ts'
import { type EntryRow, isIgnored, type TreeRow } from './file-tree.ts'

const INDENT = 14

interface TreeItemProps {
  row: TreeRow
  index: number
  /** In the list, in pixels. */
  top: number
  /** The keyboard enters the tree here. */
  isFirst: boolean
  /** Its menu is open. */
  hasMenu: boolean
  /** Its path has just been copied. */
  isCopied: boolean
  /** In place of the name, while that is being typed. */
  field: ReactNode
  /** A name without an entry is that of a new folder. */
  isNewFolder: boolean
  onChoose(row: EntryRow): void
  onCopy(row: EntryRow): void
}

export function TreeItem({
  row,
  index,
  top,
  isFirst,
  hasMenu,
  isCopied,
  field,
  isNewFolder,
  onChoose,
  onCopy,
}: TreeItemProps) {
  const { t } = useTranslation('tavrin')
  const { entry, depth, position, siblings, isOpen, failure } = row
  const isFolder = entry ? entry.type === 'directory' : isNewFolder
  const canOpen = entry?.type === 'directory' && !isIgnored(entry)
  return (
    // The tree takes the keys for all rows.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      role="treeitem"
      tabIndex={isFirst ? 0 : -1}
      aria-label={entry?.name ?? failure}
      aria-level={depth + 1}
      aria-posinset={position}
      aria-setsize={siblings}
      aria-expanded={canOpen ? isOpen : undefined}
      title={field ? undefined : entry?.path}
      data-index={index}
      data-has-menu={hasMenu || undefined}
      data-kind={failure ? 'failure' : isFolder ? 'folder' : 'file'}
      data-ignored={(entry && isIgnored(entry)) || undefined}
      className="ui-row file-row"
      style={{ top }}
      onClick={() => row.entry && !field && onChoose(row)}
    >
      <div className="ui-row-main" style={{ paddingLeft: 4 + depth * INDENT }}>
        {canOpen ? <ChevronRight aria-hidden data-open={isOpen || undefined} /> : <span />}
        <EntryIcon name={entry?.name} isFolder={isFolder} isOpen={isOpen} failure={failure} />
        {field || <span className="truncate">{entry?.name ?? failure}</span>}
      </div>
      {row.entry && !isFolder && !field && (
        <IconButton
          size="sm"
          tabIndex={-1}
          className="under-pointer"
          label={t('fileTree.copyPath')}
          icon={isCopied ? <Check className="text-success" /> : <Copy />}
          onClick={(event) => {
            event.stopPropagation()
            onCopy(row)
          }}
        />
      )}
    </div>
  )
}

interface EntryIconProps {
  name: string | undefined
  isFolder: boolean
  isOpen: boolean | undefined
  failure: string | undefined
}

function EntryIcon({ name, isFolder, isOpen, failure }: EntryIconProps) {
  if (failure) return <TriangleAlert aria-hidden className="text-danger" />
  if (isFolder) return isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />
  const { icon: Icon, colour } = name === undefined ? { icon: File } : iconOf(name)
  return <Icon aria-hidden className={colour} />
}
