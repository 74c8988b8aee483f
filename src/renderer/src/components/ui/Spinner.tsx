import { LoaderCircle } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { classNames } from './class-names.ts'

/**
 * In the place of what is being loaded, and only once that takes a moment: it would else be no more than a flicker. Its size
 * is that of an icon; `className` may give another, such as "size-6".
 */
export function Spinner({ label, className = 'size-4' }: { label?: string; className?: string }) {
  const { t } = useTranslation('controls')
  return (
    <span role="status" aria-label={label ?? t('loading')} className="ui-loading">
      <LoaderCircle aria-hidden className={classNames('ui-spinner', className)} />
    </span>
  )
}
