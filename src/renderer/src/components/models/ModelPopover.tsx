/*
 * Hands its props on to Popover and sets the class last, so that width and height limit stay
 * fixed.
 */
import { Popover, type PopoverProps } from '../ui/Popover.tsx'
import './model-switcher.css'

/** Room for a `ModelList`. */
export function ModelPopover(props: Omit<PopoverProps, 'className'>) {
  return (
    <Popover
      {...props}
      className="model-list flex max-h-[min(380px,var(--radix-popover-content-available-height))]! w-75 flex-col p-0!"
    />
  )
}
