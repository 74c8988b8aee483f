/*
 * Shows the address to which a previewed page wants to lead the user, and opens it outside only
 * when the button is pressed.
 */
import { ExternalLink, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { openOutside } from '../../../../lib/open-outside.ts'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { Notice } from '../../../ui/Notice.tsx'

export function LinkNotice({ address, onClose }: { address: string; onClose(): void }) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.page' })
  const { t: common } = useTranslation('common')
  // Closes the notice first, without waiting for the address to open. The address stays at hand in
  // this closure after the page's state has dropped it.
  const open = () => {
    onClose()
    void openOutside(address)
  }
  return (
    <Notice
      className="preview-notice"
      tone="info"
      icon={<ExternalLink aria-hidden />}
      action={
        <>
          <Button variant="ghost" size="sm" onClick={open}>
            {t('openLink')}
          </Button>
          <IconButton label={common('action.close')} icon={<X />} size="sm" onClick={onClose} />
        </>
      }
    >
      <span className="page-link">{t('link', { address })}</span>
    </Notice>
  )
}
