import { LoaderCircle } from 'lucide-react'
import { classNames } from './class-names.ts'

export function Spinner({ label, className }: { label: string; className?: string }) {
  return (
    <span role="status" aria-label={label} className={classNames('inline-flex text-ink-faint', className)}>
      <LoaderCircle aria-hidden className="ui-spinner size-4" />
    </span>
  )
}
