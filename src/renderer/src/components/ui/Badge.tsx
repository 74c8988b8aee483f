import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'

export type Tone = 'accent' | 'success' | 'warning' | 'danger' | 'info'

export function Badge({ tone, className, ...rest }: ComponentProps<'span'> & { tone?: Tone }) {
  return <span {...rest} data-tone={tone} className={classNames('ui-badge', className)} />
}
