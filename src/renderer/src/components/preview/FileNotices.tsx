/*
 * Shows up to three independent notices above an open file: changed outside, not read again, and
 * read-only. Only the first offers an action, which reads the file anew.
 */
import { FileWarning, Lock } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../ui/Button.tsx'
import { Notice } from '../ui/Notice.tsx'
import type { OpenFile } from './open-files.ts'
import { reloadFile } from './show-file.ts'

/** What the user should know before they go on in this file. */
export function FileNotices({ file }: { file: OpenFile }) {
  const { t } = useTranslation('layout')
  // Text counts as read once `saved` is set, even to an empty string, and bytes once `version` is
  // above 0. Before that `FileView` shows the error in place of the file, so a notice here would
  // repeat it.
  const wasRead = file.saved !== undefined || file.version > 0
  return (
    <>
      {file.isChangedOutside && (
        <Notice
          className="preview-notice"
          tone="warning"
          icon={<FileWarning aria-hidden />}
          action={
            <Button variant="ghost" size="sm" onClick={() => void reloadFile(file)}>
              {t('preview.reload')}
            </Button>
          }
        >
          {t('preview.changedOutside')}
        </Notice>
      )}
      {file.error && wasRead && (
        <Notice className="preview-notice" tone="warning" icon={<FileWarning aria-hidden />}>
          {t('preview.notReadAgain', { error: file.error })}
        </Notice>
      )}
      {file.isReadOnly && (
        <Notice className="preview-notice" tone="info" icon={<Lock aria-hidden />}>
          {t('preview.readOnly')}
        </Notice>
      )}
    </>
  )
}
