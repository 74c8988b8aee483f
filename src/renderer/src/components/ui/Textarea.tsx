/*
 * Passes the limits for the height of a text field to the style sheet as custom properties.
 */
import type { ComponentProps, CSSProperties } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

export type TextareaProps = Omit<ComponentProps<'textarea'>, 'rows'> &
  Named & {
    /** The field grows with its text from `minRows` to `maxRows` lines, then scrolls. */
    minRows?: number
    maxRows?: number
  }

export function Textarea({ minRows = 3, maxRows = 12, className, style, ...rest }: TextareaProps) {
  // The cast is needed because `CSSProperties` does not know custom properties. The caller's
  // `style` is spread after them and may override them.
  const rows = { '--min-rows': minRows, '--max-rows': maxRows } as CSSProperties
  return (
    <textarea
      autoComplete="off"
      {...rest}
      className={classNames('ui-input', className)}
      style={{ ...rows, ...style }}
    />
  )
}
