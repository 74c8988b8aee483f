import { FileX } from 'lucide-react'
import type { ComponentType, KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { findViewer } from '../../features/viewers.ts'
import type { PreviewPanelState } from '../../stores/ui/preview.ts'
import { PageBoundary } from '../errors/PageBoundary.tsx'
import { EmptyState, ErrorState } from '../ui/EmptyState.tsx'
import { OpenOutsideButton } from '../ui/picture/OpenOutsideButton.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { isSaveKey } from '../ui/typing-keys.ts'
import { FileNotices } from './FileNotices.tsx'
import { keyOf, shortName } from './file-name.ts'
import { happen, type OpenFile } from './open-files.ts'
import { type FileHeaderProps, PreviewHeader } from './PreviewHeader.tsx'
import './preview.css'
import { saveFile } from './save-file.ts'
import { reloadFile } from './show-file.ts'
import { useFileWatcher } from './use-file-watcher.ts'

interface FilePreviewProps extends PreviewPanelState {
  /** Takes the place of `PreviewHeader` where the file is not shown beside a conversation. */
  header?: ComponentType<FileHeaderProps>
}

export function FilePreview({ header: Header = PreviewHeader, ...state }: FilePreviewProps) {
  const viewer = findViewer(state.viewerType)
  const file = useFileWatcher(state, viewer?.readsBytes?.(state.filePath) ?? false)
  const saveByKey = (event: KeyboardEvent) => {
    if (!isSaveKey(event)) return
    event.preventDefault()
    if (file) void saveFile(file)
  }
  return (
    <aside className="preview-content" aria-label={shortName(state.filePath)} onKeyDown={saveByKey}>
      <Header state={state} file={file} />
      {file && <FileNotices file={file} />}
      <div className="preview-body">
        <FileView state={state} file={file} />
      </div>
    </aside>
  )
}

function FileView({ state, file }: { state: PreviewPanelState; file: OpenFile | undefined }) {
  const { t } = useTranslation('layout')
  const Viewer = findViewer(state.viewerType)?.component
  if (!Viewer || !state.filePath) return <EmptyState className="h-full" title={t('preview.noViewer')} />
  // A viewer is only drawn once its file has been read: before that, the user could type into an empty text.
  const isRead = file && (file.readsBytes ? file.version > 0 : file.saved !== undefined)
  if (!isRead) {
    if (!file?.error) return <Loading />
    // A file that is not text stays so: there is nothing to try again.
    if (file.errorCode === 'NOT_TEXT' && !file.sshConnectionId) {
      const action = <OpenOutsideButton path={file.filePath} />
      return (
        <EmptyState
          className="h-full"
          icon={<FileX aria-hidden />}
          title={t('preview.readFailed')}
          description={file.error}
          action={action}
        />
      )
    }
    return (
      <ErrorState
        className="h-full"
        title={t('preview.readFailed')}
        description={<span className="wrap-anywhere">{file.error}</span>}
        onRetry={() => void reloadFile(file)}
      />
    )
  }
  return (
    <PageBoundary key={keyOf(file)}>
      <Viewer
        filePath={file.filePath}
        sshConnectionId={file.sshConnectionId}
        content={file.text}
        viewMode={state.viewMode}
        version={file.version}
        changedBytes={file.changedBytes}
        onContentChange={file.isReadOnly ? undefined : (text) => happen(file, { type: 'edited', text })}
        onBytesChange={(changed) => happen(file, { type: 'bytesEdited', changed })}
      />
    </PageBoundary>
  )
}

/**
 * The spinner shows after 300 ms only (`preview.css`). For a file that is read sooner it would be no more than a flicker.
 */
function Loading() {
  return (
    <div className="preview-loading">
      <Spinner />
    </div>
  )
}
