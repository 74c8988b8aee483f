/*
 * Puts a labelled switch into an inline field and adds the note to the description while the
 * switch is on; the state stays with the caller.
 */
import type { ReactNode } from 'react'
import { Field } from '../../ui/Field.tsx'
import { Switch } from '../../ui/Switch.tsx'

interface SwitchFieldProps {
  label: string
  description: string
  /** Shown while the switch is on. */
  note?: ReactNode
  checked: boolean
  onCheckedChange(checked: boolean): void
}

export function SwitchField({ label, description, note, checked, onCheckedChange }: SwitchFieldProps) {
  // `checked` and `onCheckedChange` come after the field's own props, so they win over any of the
  // same name.
  return (
    <Field
      inline
      label={label}
      description={
        <>
          {description}
          {checked && note && <div className="mt-0.5 text-ink-soft">{note}</div>}
        </>
      }
    >
      {(control) => <Switch {...control} checked={checked} onCheckedChange={onCheckedChange} />}
    </Field>
  )
}
