import { type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'

export interface FieldProps {
  label: ReactNode
  description?: ReactNode
  /** Stands in the description's place and marks the control. */
  error?: ReactNode
  /** Beside the label, at the right end: a count, a link. */
  aside?: ReactNode
  /** Puts a switch or a short select to the right of the label. */
  inline?: boolean
  className?: string
  children(control: FieldControl): ReactNode
}

interface FieldControl {
  id: string
  'aria-labelledby': string
  'aria-describedby': string
  'aria-invalid': boolean
}

/** A labelled control: `<Field label="Name">{(control) => <Input {...control} … />}</Field>` */
export function Field({ label, description, error, aside, inline, className, children }: FieldProps) {
  const id = useId()
  const labelId = `${id}-label`
  const noteId = `${id}-note`
  const control = children({
    id,
    'aria-labelledby': labelId,
    'aria-describedby': noteId,
    'aria-invalid': Boolean(error),
  })
  const note = (
    <div id={noteId} className={error ? 'text-xs text-danger' : 'text-xs text-ink-faint'}>
      {error || description}
    </div>
  )
  if (inline) {
    return (
      <div className={classNames('flex items-center gap-6', className)}>
        <div className="min-w-0 flex-1">
          <label id={labelId} htmlFor={id}>
            {label}
          </label>
          {note}
        </div>
        <div className="max-w-1/2 shrink-0">{control}</div>
      </div>
    )
  }
  return (
    <div className={classNames('ui-field', className)}>
      <div className="flex items-baseline justify-between gap-3">
        <label id={labelId} htmlFor={id}>
          {label}
        </label>
        {aside && <span className="text-xs text-ink-faint">{aside}</span>}
      </div>
      {control}
      {note}
    </div>
  )
}
