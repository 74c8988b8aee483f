/*
 * Offers a button that opens the file dialog, or shows the loaded document in its place. Which of
 * the two appears depends on the selected file in the translate store, and clearing that file
 * brings the button back. While a translation runs, the document can be neither chosen nor cleared
 * here.
 */
import { FileText, Upload, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { Badge } from '../ui/Badge.tsx'
import { IconButton } from '../ui/Button.tsx'
import { chooseDocument } from './documents.ts'

/** Asks for a document, and names the one whose text stands below. Files may be dropped on the whole page. */
export function FileDropZone() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const file = useTranslateStore((state) => state.selectedFile)
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  // Without a file the whole area is one button, so it can be reached by keyboard as well.
  if (!file) {
    return (
      <button
        type="button"
        className="translate-drop"
        disabled={isTranslating}
        onClick={() => void chooseDocument()}
      >
        <Upload aria-hidden />
        <span className="truncate">{t('agentDropZone')}</span>
        <small className="truncate">{t('agentDropZoneFormats')}</small>
      </button>
    )
  }
  // The shown name may be cut short, so the full path is kept in the tooltip.
  return (
    <div className="translate-drop" data-loaded>
      <FileText aria-hidden />
      <span className="truncate" title={file.path}>
        {file.name}
      </span>
      <Badge tone="success">{t('agentFileLoaded')}</Badge>
      {!isTranslating && (
        <IconButton
          size="sm"
          label={t('agentClearFile')}
          icon={<X />}
          onClick={useTranslateStore.getState().clearSelectedFile}
        />
      )}
    </div>
  )
}
