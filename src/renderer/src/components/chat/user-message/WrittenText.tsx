import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { formatNumber } from '../../../locales/combine.ts'
import { Button } from '../../ui/Button.tsx'

/** In characters. The rest of a longer message, such as a pasted log, is not drawn at first. */
const LONGEST_SHOWN = 20_000

/** What the user has written, as it was typed. */
export function WrittenText({ text }: { text: string }) {
  const { t } = useTranslation('chat')
  const [limit, setLimit] = useState(LONGEST_SHOWN)
  return (
    <>
      <p className="written-text">{text.slice(0, limit)}</p>
      {text.length > limit && (
        <Button size="sm" className="self-start" onClick={() => setLimit(limit * 10)}>
          {t('answer.showRest', { count: formatNumber(text.length - limit) })}
        </Button>
      )}
    </>
  )
}
