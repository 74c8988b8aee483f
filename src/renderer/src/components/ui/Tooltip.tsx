import { Tooltip as Primitive } from 'radix-ui'
import type { FocusEvent, ReactNode } from 'react'
import { Keys } from './Keys.tsx'
import { leaveEscapeToField } from './typing-keys.ts'

export function TooltipProvider({ children }: { children: ReactNode }) {
  return <Primitive.Provider delayDuration={0}>{children}</Primitive.Provider>
}

/**
 * Only a focus by keyboard opens a tooltip. A menu that closes also gives the focus back to its button, but nobody then asks
 * for the button's name.
 */
function openForKeyboardOnly(event: FocusEvent<HTMLElement>) {
  if (!event.currentTarget.matches(':focus-visible')) event.preventDefault()
}

/** The tooltip takes Escape as if it were a layer like others, but the user means the dialog below it. */
function handOnEscape(event: KeyboardEvent) {
  leaveEscapeToField(event)
  if (event.defaultPrevented) return
  setTimeout(() => {
    event.target?.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
    )
  })
}

export interface TooltipProps {
  content: ReactNode
  shortcut?: string
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** One element that takes a ref and the usual attributes. */
  children: ReactNode
}

export function Tooltip({ content, shortcut, side = 'top', children }: TooltipProps) {
  return (
    <Primitive.Root>
      <Primitive.Trigger asChild onFocus={openForKeyboardOnly}>
        {children}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          sideOffset={5}
          collisionPadding={8}
          className="ui-tooltip"
          onEscapeKeyDown={handOnEscape}
        >
          {content}
          {shortcut && <Keys keys={shortcut} />}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
