import { FileText, X } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { formatNumber } from '../../../locales/combine.ts'
import { IconButton } from '../../ui/Button.tsx'

interface LongTextsProps {
  texts: string[]
  onRemove(index: number, event: MouseEvent<HTMLElement>): void
}

/** How many characters of a pasted text are shown: enough to recognise it. */
const SHOWN_LENGTH = 200

/** Pasted texts that are too long for the field, each by its beginning and its size. */
export function LongTexts({ texts, onRemove }: LongTextsProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  const { t: common } = useTranslation('common')
  if (!texts.length) return null
  return (
    <ul className="composer-long-texts">
      {texts.map((text, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same text may be pasted twice
        <li key={index}>
          <FileText aria-hidden />
          <span className="min-w-0 flex-1 truncate">{text.slice(0, SHOWN_LENGTH)}</span>
          <span className="facts">
            {formatNumber(text.length)} {common('unit.chars')}
          </span>
          <IconButton
            size="sm"
            label={t('removeText')}
            icon={<X />}
            onClick={(event) => onRemove(index, event)}
          />
        </li>
      ))}
    </ul>
  )
}
