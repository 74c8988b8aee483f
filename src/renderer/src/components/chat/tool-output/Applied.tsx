import { Check } from 'lucide-react'
import { useTranslation } from 'react-i18next'

/** Says that a change was made. A call that has failed shows its error instead. */
export function Applied() {
  const { t } = useTranslation('chat')
  return (
    <p className="flex items-center gap-1.5 text-xs text-success">
      <Check aria-hidden className="size-3.5" />
      {t('toolCall.appliedSuccessfully')}
    </p>
  )
}
