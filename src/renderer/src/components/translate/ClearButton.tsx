/*
 * Offers a button that empties the source text and the translation together. It can be pressed as
 * soon as either of them holds something, and it stops a running translation before it replaces
 * the texts.
 */
import { useTranslation } from 'react-i18next'
import { replaceTexts } from '../../lib/translate/replace-texts.ts'
import { stopTranslation } from '../../lib/translate/translate.ts'
import { NO_TEXTS, useTranslateStore } from '../../stores/translate-store.ts'
import { Button } from '../ui/Button.tsx'

export function ClearButton() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isEmpty = useTranslateStore(({ sourceText, translatedText }) => !sourceText && !translatedText)
  return (
    <Button variant="ghost" size="sm" disabled={isEmpty} onClick={clearAll}>
      {t('clear')}
    </Button>
  )
}

function clearAll(): void {
  // A running translation is stopped, or its next piece would bring the text back.
  stopTranslation()
  replaceTexts(NO_TEXTS, 'textCleared')
}
