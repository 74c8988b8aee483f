/*
 * Lays out the translate page for plain translation: the languages in a row on top, the source
 * text and the translation side by side, and the run bar below. It holds no state and passes no
 * texts on, since the parts read the translate store themselves. Unlike the agent's layout, it has
 * no area for documents and keeps the clear button in the header of the source text.
 */
import { Sparkles } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { ClearButton } from './ClearButton.tsx'
import { SourceLanguage, SwapButton, TargetLanguage } from './languages.tsx'
import { RunBar } from './RunBar.tsx'
import { Characters, SourceField } from './SourceField.tsx'
import { TranslatedText } from './TranslatedText.tsx'

/** Both texts beside each other, at the same height, so that their lines can be compared. */
export function SimpleMode() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return (
    <>
      <div className="translate-languages">
        <div>
          <span aria-hidden>{t('source')}</span>
          <SourceLanguage />
        </div>
        <SwapButton />
        <div>
          <span aria-hidden>{t('target')}</span>
          <TargetLanguage />
        </div>
      </div>
      <div className="translate-halves">
        <section className="translate-text" data-source>
          <header>
            <h2>{t('input')}</h2>
            <Characters />
            <ClearButton />
          </header>
          <SourceField />
        </section>
        <TranslatedText />
      </div>
      <RunBar icon={<Sparkles aria-hidden />} />
    </>
  )
}
