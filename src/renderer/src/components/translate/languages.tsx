/** The choice of the two languages. A change during a translation holds for the next one. */
import { ArrowLeftRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { LANGUAGES } from '../../stores/translate/languages.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { IconButton } from '../ui/Button.tsx'
import { Select } from '../ui/Select.tsx'

/**
 * Read once, when the module loads, so the components need no subscription for them. This holds
 * only while the store keeps these same two functions for its whole life.
 */
const { setLanguages, swapLanguages } = useTranslateStore.getState()

/**
 * Offers "auto" ahead of the languages. Only the changed field goes to `setLanguages`, so the
 * target is not passed along.
 */
export function SourceLanguage() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return (
    <Select
      aria-label={t('source')}
      value={useTranslateStore((state) => state.sourceLanguage)}
      onValueChange={(sourceLanguage) => setLanguages({ sourceLanguage })}
      options={(['auto', ...LANGUAGES] as const).map((value) => ({ value, label: t(`language.${value}`) }))}
    />
  )
}

/**
 * Has no "auto", since a translation needs a definite language to end in.
 */
export function TargetLanguage() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return (
    <Select
      aria-label={t('target')}
      value={useTranslateStore((state) => state.targetLanguage)}
      onValueChange={(targetLanguage) => setLanguages({ targetLanguage })}
      options={LANGUAGES.map((value) => ({ value, label: t(`language.${value}`) }))}
    />
  )
}

/**
 * `swapLanguages` is handed over as it is and so receives the click event. If it is ever given a
 * parameter, it must be wrapped here.
 */
export function SwapButton() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return <IconButton label={t('swapLanguages')} icon={<ArrowLeftRight />} onClick={swapLanguages} />
}
