/*
 * Shows the translation as it grows in the store, split into blocks so that only the last one
 * changes while text is added. The same text feeds the copy button, which stays disabled while
 * there is nothing but white space, and the hook that gets the scrolling box. Index keys work
 * because earlier pieces keep their content.
 */
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../hooks/use-follow-end.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { CopyButton } from '../ui/CopyButton.tsx'
import { cutIntoPieces } from './cut-into-pieces.ts'
import { StateLine, UnderWay } from './StateLine.tsx'

export function TranslatedText() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const text = useTranslateStore((state) => state.translatedText)
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  const box = useFollowEnd<HTMLDivElement>(text, isTranslating)
  // A text of 4,500 characters whose only line break is at index 2,100 gives two pieces, of 2,101
  // and 2,399 characters. An empty text gives one empty piece, which is not drawn, as the check
  // below looks at the text.
  const pieces = cutIntoPieces(text)
  return (
    <section aria-label={t('output')} className="translate-text">
      <header>
        <h2>{t('output')}</h2>
        <CopyButton text={text} disabled={!/\S/.test(text)} />
      </header>
      <div ref={box} className="translate-output">
        {text ? (
          pieces.map((piece, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: what stands before the last one stays as it is
            <div key={index} dir="auto">
              {piece}
              {isTranslating && index === pieces.length - 1 && <i className="ui-cursor" />}
            </div>
          ))
        ) : (
          <p>{isTranslating ? <UnderWay /> : t('outputPlaceholder')}</p>
        )}
      </div>
      <StateLine />
    </section>
  )
}
