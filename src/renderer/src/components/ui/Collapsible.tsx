/*
 * Draws a title that shows and hides what is below it when pressed. Radix holds the open state, so
 * the caller neither controls it nor hears of a change.
 */
import { ChevronRight } from 'lucide-react'
import { Collapsible as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface CollapsibleProps {
  title: ReactNode
  children: ReactNode
  /**
   * Closed if left out. Counts only on mounting; a later change does nothing.
   */
  defaultOpen?: boolean
  className?: string
}

export function Collapsible({ title, children, defaultOpen, className }: CollapsibleProps) {
  return (
    <Primitive.Root defaultOpen={defaultOpen} className={classNames('min-w-0', className)}>
      <Primitive.Trigger className="ui-collapsible-trigger">
        <ChevronRight aria-hidden />
        <span className="min-w-0 flex-1">{title}</span>
      </Primitive.Trigger>
      <Primitive.Content className="ui-collapsible-content">{children}</Primitive.Content>
    </Primitive.Root>
  )
}
