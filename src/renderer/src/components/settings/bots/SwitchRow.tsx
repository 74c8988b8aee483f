/*
 * Draws one labelled switch whose state belongs to the caller: `checked` comes in, and the wanted
 * value goes out through `onCheckedChange`.
 */
import { type ReactNode, useId } from 'react'
import type { Tone } from '../../ui/Badge.tsx'
import { Switch } from '../../ui/Switch.tsx'

interface SwitchRowProps {
  name: ReactNode
  description: string
  /** Colours the description while the switch is on. */
  tone?: Tone | undefined
  checked: boolean
  onCheckedChange(checked: boolean): void
}

export function SwitchRow({ name, description, tone, checked, onCheckedChange }: SwitchRowProps) {
  // Ties the label to the switch and builds the id of the name span, so the switch is announced by
  // its name without the description.
  const id = useId()
  return (
    <label htmlFor={id} className="switch-row" data-tone={tone}>
      <span>
        <span id={`${id}-name`}>{name}</span>
        <small title={description}>{description}</small>
      </span>
      <Switch id={id} aria-labelledby={`${id}-name`} checked={checked} onCheckedChange={onCheckedChange} />
    </label>
  )
}
