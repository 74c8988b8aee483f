/*
 * Draws one labelled value of a call's input, with an optional icon.
 */
import type { ReactNode } from 'react'

export interface InputFieldProps {
  label: string
  value: string
  /** For values that are no plain text. */
  mono?: boolean
  icon?: ReactNode
}

export function InputField({ label, value, mono, icon }: InputFieldProps) {
  // An empty value hides the whole row, label included, so callers need not check first.
  if (!value) return null
  return (
    <div className="call-field">
      {icon}
      <span>{label}</span>
      <span data-mono={mono || undefined}>{value}</span>
    </div>
  )
}
