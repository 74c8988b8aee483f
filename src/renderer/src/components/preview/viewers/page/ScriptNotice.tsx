import { AppWindow } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/Button.tsx'
import { Notice } from '../../../ui/Notice.tsx'

/** The page has an address of its own, which is open as long as this shows. */
export function ScriptNotice({ address }: { address: string }) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.page' })
  return (
    <Notice
      className="preview-notice"
      tone="info"
      icon={<AppWindow aria-hidden />}
      action={
        <Button variant="ghost" size="sm" onClick={() => open(address, '_blank', 'noopener')}>
          {t('runScripts')}
        </Button>
      }
    >
      {t('scripts')}
    </Notice>
  )
}
