/*
 * Lays out the translate page for the agent: its steps in a column of their own, and next to them
 * the languages, the source text, the translation and the run bar. The parts pass nothing to each
 * other, since each reads the translate store itself. The source section offers a document as well
 * as the text field, and the run bar gets the robot as the icon of its start button.
 */
import { Bot } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { AgentTimeline } from './AgentTimeline.tsx'
import { ClearButton } from './ClearButton.tsx'
import { FileDropZone } from './FileDropZone.tsx'
import { SourceLanguage, SwapButton, TargetLanguage } from './languages.tsx'
import { RunBar } from './RunBar.tsx'
import { Characters, SourceField } from './SourceField.tsx'
import { TranslatedText } from './TranslatedText.tsx'

/** The texts lie one above the other at full width, because documents have tables. */
export function AgentMode() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return (
    <div className="translate-by-agent">
      <AgentTimeline />
      <div className="translate-document">
        <div className="translate-tools">
          <SourceLanguage />
          <SwapButton />
          <TargetLanguage />
          <ClearButton />
        </div>
        <section className="translate-text" data-source>
          <header>
            <h2>{t('agentSourceLabel')}</h2>
            <Characters />
          </header>
          <FileDropZone />
          <SourceField />
        </section>
        <TranslatedText />
        <RunBar icon={<Bot aria-hidden />} />
      </div>
    </div>
  )
}
