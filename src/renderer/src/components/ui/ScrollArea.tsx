import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'

/** Scrolls as the browser does, and shows by a soft edge that there is more. Its ground belongs around it. */
export function ScrollArea({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('ui-scroll-area', className)} />
}
