import { Bug } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { RequestDebugInfo } from '../../../base/api/provider.ts'
import { formatNumber } from '../../../locales/combine.ts'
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

/** Longer texts are cut, since megabytes would freeze the window. "Copy" gives all of them. */
const LONGEST_TEXT = 50_000
/**
 * Data, such as a picture in base64, is cut much earlier: only its beginning tells anything. It has neither blanks nor
 * letters beyond ASCII.
 */
const LONGEST_DATA = 200

function Request({ url, method, timestamp, content }: RequestDebugInfo) {
  const { t, i18n } = useTranslation('chat', { keyPrefix: 'answer.request' })
  const shown = useMemo(() => {
    const shorten = (_name: string, value: unknown) => {
      if (typeof value !== 'string' || value.length <= LONGEST_DATA) return value
      const isText = /[^!-~]/.test(value.slice(0, LONGEST_DATA))
      const beginning = value.slice(0, isText ? LONGEST_TEXT : LONGEST_DATA)
      if (beginning === value) return value
      return t('shortened', { beginning, count: formatNumber(value.length) })
    }
    return JSON.stringify(content, shorten, 2)
  }, [content, t])
  return (
    <>
      <dl className="request-facts">
        <dt>URL</dt>
        <dd>{url}</dd>
        <dt>{t('method')}</dt>
        <dd>{method}</dd>
        <dt>{t('time')}</dt>
        <dd>{new Date(timestamp).toLocaleTimeString(i18n.language)}</dd>
      </dl>
      {shown && (
        <Plate
          kind="code"
          title={t('body')}
          actions={<CopyButton text={() => JSON.stringify(content, null, 2)} />}
        >
          <LazySyntaxHighlighter language="json">{shown}</LazySyntaxHighlighter>
        </Plate>
      )}
    </>
  )
}
