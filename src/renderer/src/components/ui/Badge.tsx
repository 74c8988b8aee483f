import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'

export type Tone = 'accent' | 'success' | 'warning' | 'danger' | 'info' | 'agent'

interface BadgeLook {
  tone?: Tone | undefined
  /** Puts a breathing dot before the text: this goes on right now. */
  live?: boolean
}

export function Badge({ tone, live, className, children, ...rest }: ComponentProps<'span'> & BadgeLook) {
  return (
    <span {...rest} data-tone={tone} className={classNames('ui-badge', className)}>
      {live && <i className="ui-live" />}
      {children}
    </span>
  )
}

/** A badge that can be pressed. */
export function Chip({ tone, live, className, children, ...rest }: ComponentProps<'button'> & BadgeLook) {
  return (
    <button type="button" {...rest} data-tone={tone} className={classNames('ui-badge', className)}>
      {live && <i className="ui-live" />}
      {children}
    </button>
  )
}
