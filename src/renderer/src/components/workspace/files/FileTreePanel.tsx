/*
 * Shows one local folder as a caption with a refresh button, the tree, and a count of what lies in
 * it. All parts read the same useFileTree state, which is also handed to FileTree, so a refresh or
 * a change in the tree reaches the caption, the notice and the footer together. The spinner
 * replaces the tree only while nothing is listed yet; a later refresh leaves the rows in place.
 */
import { RefreshCw, TriangleAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { folderFailure } from '../../dialogs/folder-failure.ts'
import { nameOf } from '../../dialogs/local-paths.ts'
import { FolderSign } from '../../folder-dialog/FolderSign.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { Notice } from '../../ui/Notice.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { FileTree } from './FileTree.tsx'
import { useFileTree } from './use-file-tree.ts'
import './files.css'

/** A folder of this machine. */
export function FileTreePanel({ root }: { root: string }) {
  const { t } = useTranslation(['tavrin', 'common'])
  const files = useFileTree(root, undefined)
  const { tree, failed, isLoading, loadRoot } = files
  const name = nameOf(root) || root
  // Empty until the root has been listed. It holds the root's direct entries, not those of folders
  // opened below it.
  const entries = tree.get(root)?.entries ?? []
  // What is no directory counts as a file: 5 entries with 2 directories give 2 folders and 3
  // files.
  const folders = entries.filter(({ type }) => type === 'directory').length
  return (
    <div className="file-tree">
      <PanelCaption icon={<FolderSign isOpen />} title={<span title={root}>{name}</span>}>
        <IconButton
          size="sm"
          label={t('common:action.refresh')}
          icon={<RefreshCw className={isLoading ? 'ui-spinner' : undefined} />}
          aria-disabled={isLoading}
          onClick={() => isLoading || void loadRoot()}
        />
      </PanelCaption>
      {failed && (
        <Notice tone="danger" icon={<TriangleAlert aria-hidden />}>
          {folderFailure(failed)}
        </Notice>
      )}
      {isLoading && !entries.length ? (
        <div className="self-center py-8">
          <Spinner />
        </div>
      ) : (
        <FileTree label={name} root={root} files={files} />
      )}
      {entries.length > 0 && (
        <footer>{t('fileTree.stats', { folders, files: entries.length - folders })}</footer>
      )}
    </div>
  )
}
