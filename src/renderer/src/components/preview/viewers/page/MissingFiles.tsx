import { Download } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/Button.tsx'
import { Notice } from '../../../ui/Notice.tsx'

interface MissingFilesProps {
  files: string[]
  error: string | undefined
  load(): Promise<void>
}

/**
 * Offers to load the files that a page uses from outside. None comes unasked, since the request alone can tell somebody that
 * the page is looked at.
 */
export function MissingFiles({ files, error, load }: MissingFilesProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.page' })
  const [isLoading, setLoading] = useState(false)
  const hosts = [...new Set(files.map((file) => new URL(file).host))].join(', ')
  return (
    <Notice
      className="preview-notice"
      tone={error ? 'warning' : 'info'}
      icon={<Download aria-hidden />}
      action={
        <Button
          variant="ghost"
          size="sm"
          busy={isLoading}
          title={files.join('\n')}
          onClick={async () => {
            setLoading(true)
            await load()
            setLoading(false)
          }}
        >
          {t('load')}
        </Button>
      }
    >
      {error ? t('loadFailed', { error }) : t('missing', { hosts })}
    </Notice>
  )
}
