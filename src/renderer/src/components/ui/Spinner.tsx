import { LoaderCircle } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { classNames } from './class-names.ts'

/** Its size is that of an icon; `className` may give another, such as "size-6". */
export function Spinner({ label, className = 'size-4' }: { label?: string; className?: string }) {
  const { t } = useTranslation('controls')
  return (
    <span role="status" aria-label={label ?? t('loading')} className="inline-flex text-ink-faint">
      <LoaderCircle aria-hidden className={classNames('ui-spinner', className)} />
    </span>
  )
}
