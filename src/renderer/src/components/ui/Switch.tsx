/*
 * Draws a native check box in the role of a switch and reports its new state as a boolean.
 */
import type { ComponentProps } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

export type SwitchProps = Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange'> &
  Named & { checked: boolean; onCheckedChange(checked: boolean): void }

/**
 * `checked` reaches the input within `rest`, which is spread first so that it cannot replace the
 * type or role.
 */
export function Switch({ onCheckedChange, className, ...rest }: SwitchProps) {
  return (
    <input
      {...rest}
      type="checkbox"
      // biome-ignore lint/a11y/useAriaPropsForRole: a check box tells by itself whether it is on
      role="switch"
      className={classNames('ui-switch', className)}
      onChange={(event) => onCheckedChange(event.target.checked)}
    />
  )
}
