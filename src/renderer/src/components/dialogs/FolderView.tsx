/*
 * Puts a folder's list together with what is said about it: that it is loading, could not be read,
 * or has nothing to show. The list is drawn in each of these cases and the messages come after it,
 * so its element and focus survive a change of folder. One text names the folder for both the
 * list's label and the status line.
 */
import type { Ref } from 'react'
import { useTranslation } from 'react-i18next'
import type { FileDialogRequest } from '#shared/services/dialogs.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { EmptyState, ErrorState } from '../ui/EmptyState.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { FileList, type FileListHandle } from './FileList.tsx'
import { folderFailure } from './folder-failure.ts'
import { nameOf } from './local-paths.ts'
import type { OpenFolder } from './use-folder.ts'

export interface FolderViewProps {
  ref: Ref<FileListHandle>
  kind: FileDialogRequest['kind']
  /**
   * Undefined until a first folder has been read, which shows the spinner.
   */
  folder: OpenFolder | undefined
  isReading: boolean
  /** The folder's entries that are to be shown. */
  entries: DirEntry[]
  onSelect(entry: DirEntry): void
  onOpen(entry: DirEntry): void
  onUp(): void
  onRetry(path: string): void
}

/** The list stays in place whatever the folder holds, and with it the focus. */
export function FolderView({ kind, folder, isReading, entries, onRetry, ...list }: FolderViewProps) {
  const { t } = useTranslation(['dialogs', 'controls'])
  // `nameOf` gives an empty string for a root, so `/` stands in for it.
  const contents = folder ? t('file.contents', { name: nameOf(folder.path) || '/' }) : t('controls:loading')
  const whyEmpty = () => {
    // A folder that failed has no entries either, but gets the error message instead of an empty
    // one.
    if (!folder || folder.error || entries.length) return undefined
    if (!folder.entries.length) return t('file.empty')
    // The folder does hold something here, but none of it is among the entries to be shown.
    return kind === 'folder' ? t('file.noFolders') : t('file.nothingFits')
  }
  const emptyText = whyEmpty()
  return (
    <section aria-busy={isReading}>
      <FileList
        {...list}
        takesFocus={kind !== 'save'}
        label={contents}
        entries={entries}
        selected={folder?.selected}
      />
      {/* The focus stays in the list, so a screen reader would not notice that it shows another folder. */}
      <p role="status" className="sr-only">
        {folder && !folder.error && [contents, emptyText].filter(Boolean).join(': ')}
      </p>
      {!folder && <Spinner />}
      {folder?.error && (
        <ErrorState
          title={t('file.unreadable')}
          description={folderFailure({ error: folder.error, code: folder.code })}
          onRetry={() => onRetry(folder.path)}
        />
      )}
      {emptyText && <EmptyState title={emptyText} />}
    </section>
  )
}
