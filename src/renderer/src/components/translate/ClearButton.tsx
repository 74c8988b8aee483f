import { useTranslation } from 'react-i18next'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { Button } from '../ui/Button.tsx'
import { clearAll } from './replace-texts.ts'

export function ClearButton() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isEmpty = useTranslateStore(({ sourceText, translatedText }) => !sourceText && !translatedText)
  return (
    <Button variant="ghost" size="sm" disabled={isEmpty} onClick={clearAll}>
      {t('clear')}
    </Button>
  )
}
