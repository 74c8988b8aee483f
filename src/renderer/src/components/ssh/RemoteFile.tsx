/*
 * Shows one file of a server through the common preview, under a header with its path, a mark for
 * unsaved changes and a save button. Path and connection become a preview state, and FilePreview
 * hands the header that state along with the file, which may be absent.
 */
import { Save } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { previewFile } from '../../stores/ui/preview.ts'
import { FilePreview } from '../preview/FilePreview.tsx'
import { shortName } from '../preview/file-name.ts'
import type { FileHeaderProps } from '../preview/PreviewHeader.tsx'
import { useSaveFile } from '../preview/use-save-file.ts'
import { Button } from '../ui/Button.tsx'

/** Shows a file of a server in a tab of its own. Where a file has several views, this is the one for editing. */
export function RemoteFile({ connectionId, filePath }: { connectionId: string; filePath: string }) {
  // Kept between renders, so the preview gets the same object until the path or the connection
  // changes.
  const state = useMemo(() => previewFile(filePath, 'code', connectionId), [filePath, connectionId])
  return <FilePreview {...state} header={Header} />
}

function Header({ state: { filePath }, file }: FileHeaderProps) {
  const { t } = useTranslation(['layout', 'common'])
  const { isSaving, save } = useSaveFile()
  // Has to be the end of the path, as the folder part is cut by length: for /etc/hosts, 10 - 5
  // leaves /etc/.
  const name = shortName(filePath)
  // Falsy while there is no file.
  const canSave = file?.isModified && !file.readsBytes
  return (
    <header className="remote-file-bar">
      <span className="path" title={filePath}>
        <bdi>
          {filePath.slice(0, filePath.length - name.length)}
          <b>{name}</b>
        </bdi>
      </span>
      {file?.isModified && <i role="img" aria-label={t('preview.modified')} />}
      <span className="flex-1" />
      {!file?.readsBytes && (
        <Button
          variant={canSave ? 'secondary' : 'ghost'}
          size="sm"
          icon={<Save aria-hidden />}
          busy={isSaving}
          disabled={!canSave && !isSaving}
          onClick={() => file && void save(file)}
        >
          {t('common:action.save')}
        </Button>
      )}
    </header>
  )
}
