/*
 * Draws a native checkbox that also knows a third, mixed state, with its label around it if there
 * are children.
 */
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

/**
 * Either children serve as the label, or the props of `Named` come into play.
 */
export type CheckboxProps = Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange' | 'ref'> & {
  /** "mixed" when only a part of what it stands for is chosen. */
  checked: boolean | 'mixed'
  /**
   * Never gets "mixed": as that state is drawn unchecked, a click on it reports true.
   */
  onCheckedChange(checked: boolean): void
} & ({ children: ReactNode } | (Named & { children?: undefined }))

export function Checkbox({ checked, onCheckedChange, children, className, ...rest }: CheckboxProps) {
  const box = useRef<HTMLInputElement>(null)
  // HTML has no attribute for the mixed state, only this property of the element, so it has to be
  // set after rendering.
  useEffect(() => {
    if (box.current) box.current.indeterminate = checked === 'mixed'
  }, [checked])

  const input = (
    <input
      {...rest}
      ref={box}
      type="checkbox"
      className="ui-box"
      checked={checked === true}
      onChange={(event) => onCheckedChange(event.target.checked)}
    />
  )
  // An input inside its label needs no id, and a click on the words toggles it too.
  return children ? (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the `input` above
    <label className={classNames('ui-choice', className)}>
      {input}
      <span className="min-w-0">{children}</span>
    </label>
  ) : (
    input
  )
}
