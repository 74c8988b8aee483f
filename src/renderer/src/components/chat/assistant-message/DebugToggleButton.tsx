import { Bug } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { RequestDebugInfo } from '../../../base/api/provider.ts'
import { LazySyntaxHighlighter } from '../../markdown/code/LazySyntaxHighlighter.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Plate } from '../../ui/Plate.tsx'

/** Developer mode: shows the request that an answer came from, as it went out. */
export function DebugToggleButton({ debugInfo }: { debugInfo: RequestDebugInfo }) {
  const { t } = useTranslation('chat', { keyPrefix: 'answer.request' })
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <IconButton size="sm" label={t('title')} icon={<Bug />} onClick={() => setOpen(true)} />
      <Dialog open={isOpen} onOpenChange={setOpen} title={t('title')} size="lg">
        <Request {...debugInfo} />
      </Dialog>
    </>
  )
}

function Request({ url, method, timestamp, body }: RequestDebugInfo) {
  const { t } = useTranslation('chat', { keyPrefix: 'answer.request' })
  const formattedBody = useMemo(() => formatJson(body), [body])
  return (
    <>
      <dl className="request-facts">
        <dt>URL</dt>
        <dd>{url}</dd>
        <dt>{t('method')}</dt>
        <dd>{method}</dd>
        <dt>{t('time')}</dt>
        <dd>{new Date(timestamp).toLocaleTimeString()}</dd>
      </dl>
      {formattedBody && (
        <Plate kind="code" title={t('body')} actions={<CopyButton text={formattedBody} />}>
          <LazySyntaxHighlighter language="json">{formattedBody}</LazySyntaxHighlighter>
        </Plate>
      )}
    </>
  )
}

function formatJson(text: string | undefined): string | undefined {
  if (!text) return undefined
  try {
    return JSON.stringify(JSON.parse(text), null, 2)
  } catch {
    // Something else was sent, and is shown as it was.
    return text
  }
}
