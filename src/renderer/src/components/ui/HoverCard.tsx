import { HoverCard as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface HoverCardProps {
  /** One element that can take the focus, so that the card opens by keyboard too. */
  trigger: ReactNode
  children: ReactNode
  side?: 'top' | 'right' | 'bottom' | 'left'
  className?: string
}

/** More than a tooltip can hold, but nothing to click. */
export function HoverCard({ trigger, children, side = 'top', className }: HoverCardProps) {
  return (
    <Primitive.Root openDelay={250} closeDelay={120}>
      <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          sideOffset={6}
          collisionPadding={8}
          className={classNames('ui-popup p-3', className)}
        >
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
