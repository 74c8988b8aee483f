import { Popover as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { leaveEscapeToField } from './typing-keys.ts'

export interface PopoverProps {
  /** The name of what opens, for a screen reader. */
  label: string
  /** The button that opens it. */
  trigger: ReactNode
  children: ReactNode
  open?: boolean
  onOpenChange?(open: boolean): void
  /** A popover that opens under the pointer takes no focus: prevent the event's default. */
  onOpenAutoFocus?(event: Event): void
  /** A popover that has taken no focus need not close when the focus moves elsewhere: prevent the event's default. */
  onFocusOutside?(event: Event): void
  /** To give the focus to something else than the trigger: prevent the event's default. */
  onCloseAutoFocus?(event: Event): void
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
  className?: string
}

export function Popover({
  label,
  trigger,
  children,
  open,
  onOpenChange,
  onOpenAutoFocus,
  onFocusOutside,
  onCloseAutoFocus,
  side = 'bottom',
  align = 'start',
  className,
}: PopoverProps) {
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-label={label}
          side={side}
          align={align}
          sideOffset={5}
          collisionPadding={8}
          onEscapeKeyDown={leaveEscapeToField}
          onOpenAutoFocus={onOpenAutoFocus}
          onFocusOutside={onFocusOutside}
          onCloseAutoFocus={onCloseAutoFocus}
          className={classNames(
            'ui-popup max-h-(--radix-popover-content-available-height) overflow-y-auto p-3',
            className,
          )}
        >
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
