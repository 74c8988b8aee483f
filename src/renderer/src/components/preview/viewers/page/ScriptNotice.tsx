import { AppWindow } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/Button.tsx'
import { Notice } from '../../../ui/Notice.tsx'

/** Offers to run a page's scripts in a tab of its own. The page's address works only as long as its preview is open. */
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
