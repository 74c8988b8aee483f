import { LoaderCircle } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { classNames } from './class-names.ts'

/**
 * Stands in the place of what is being loaded, and appears only after a moment: otherwise it would often be no more than a
 * flicker. It is as large as an icon, unless `className` gives another size, such as "size-6".
 */
export function Spinner({ label, className = 'size-4' }: { label?: string; className?: string }) {
  const { t } = useTranslation('controls')
  return (
    <span role="status" aria-label={label ?? t('loading')} className="ui-loading">
      <LoaderCircle aria-hidden className={classNames('ui-spinner', className)} />
    </span>
  )
}
