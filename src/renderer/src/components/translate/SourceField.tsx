/*
 * Provides the input for the source text and a count of its characters, both bound to the
 * translate store. Ctrl+Enter or Cmd+Enter starts a translation with the same check as the button
 * in the run bar.
 */
import type { KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { translate } from '../../lib/translate/translate.ts'
import { formatNumber } from '../../locales/combine.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { isComposing } from '../ui/typing-keys.ts'
import { mayRead } from './may-read.ts'

/** The text to be translated, typed or taken from a document. */
export function SourceField() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const text = useTranslateStore((state) => state.sourceText)
  const language = useTranslateStore((state) => state.sourceLanguage)

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone still breaks the line, and an Enter that confirms a word in an input method does
    // not start anything.
    const isMeant = event.key === 'Enter' && (event.ctrlKey || event.metaKey) && !isComposing(event)
    if (!isMeant || useTranslateStore.getState().isTranslating) return
    event.preventDefault()
    void translate(mayRead)
  }
  return (
    <textarea
      dir="auto"
      lang={language === 'auto' ? undefined : language}
      aria-label={t('input')}
      placeholder={t('inputPlaceholder')}
      value={text}
      onChange={(event) => useTranslateStore.getState().setSourceText(event.target.value)}
      onKeyDown={onKeyDown}
    />
  )
}

export function Characters() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  // This is the string's length in UTF-16 units, so an emoji such as 😀 counts as 2.
  const count = useTranslateStore((state) => state.sourceText.length)
  return <span>{t('characters', { count: formatNumber(count) })}</span>
}
