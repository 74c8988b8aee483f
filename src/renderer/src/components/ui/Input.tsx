/*
 * A text field whose type and autocompletion a caller can replace, while its class joins the
 * shared one.
 */
import type { ComponentProps } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

export type InputProps = ComponentProps<'input'> & Named

export function Input({ className, ...rest }: InputProps) {
  return <input type="text" autoComplete="off" {...rest} className={classNames('ui-input', className)} />
}
