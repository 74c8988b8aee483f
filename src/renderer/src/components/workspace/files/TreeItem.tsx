import { Check, ChevronRight, Copy, File, Folder, FolderOpen, TriangleAlert } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { iconOf } from './file-icons.ts'
import { isIgnored, type TreeRow } from './file-tree.ts'

const INDENT = 14

interface TreeItemProps {
  row: TreeRow
  /** -1 while it goes with its folder. */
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
}

/** Has no handlers: the tree listens for all rows, so that scrolling draws only those that come into sight. */
export const TreeItem = memo(function TreeItem({
  row,
  index,
  top,
  isFirst,
  hasMenu,
  isCopied,
  field,
  isNewFolder,
}: TreeItemProps) {
  const { t } = useTranslation('tavrin')
  const { entry, depth, position, siblings, isOpen, failure } = row
  const isFolder = entry ? entry.type === 'directory' : isNewFolder
  const canOpen = entry?.type === 'directory' && !isIgnored(entry)
  return (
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
      inert={index < 0}
      data-has-menu={hasMenu || undefined}
      data-kind={failure ? 'failure' : isFolder ? 'folder' : 'file'}
      data-ignored={(entry && isIgnored(entry)) || undefined}
      className="ui-row file-row"
      style={{ top }}
    >
      <div className="ui-row-main" style={{ paddingLeft: 4 + depth * INDENT }}>
        {canOpen ? <ChevronRight aria-hidden data-open={isOpen || undefined} /> : <span />}
        <EntryIcon name={entry?.name} isFolder={isFolder} isOpen={isOpen} failure={failure} />
        {field || <span className="truncate">{entry?.name ?? failure}</span>}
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
  failure: string | undefined
}

function EntryIcon({ name, isFolder, isOpen, failure }: EntryIconProps) {
  if (failure) return <TriangleAlert aria-hidden className="text-danger" />
  if (isFolder) return isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />
  const { icon: Icon, colour } = name === undefined ? { icon: File } : iconOf(name)
  return <Icon aria-hidden className={colour} />
}
