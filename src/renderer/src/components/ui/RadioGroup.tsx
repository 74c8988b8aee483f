/*
 * Offers one choice among a few options, as a column of radio buttons or as a row of segments.
 * Both components are controlled: `value` decides which native radio input is checked, and a
 * change only reports the option's value through `onValueChange`. They keep no choice of their
 * own, so the caller has to pass the new value back. Remaining props go to the element with the
 * role "radiogroup".
 */
import { type ReactNode, useId } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

interface RadioOption<Value extends string> {
  value: Value
  label: string
  icon?: ReactNode
  description?: ReactNode
  /** Shows under the pointer, such as a shortcut. */
  hint?: string
  disabled?: boolean
}

type ChoiceProps<Value extends string, Option = RadioOption<Value>> = Named & {
  /**
   * While it is undefined, or equals the value of no option, nothing is checked.
   */
  value: Value | undefined
  /**
   * `NoInfer` keeps the callback out of type inference, so that `Value` comes from `value` and
   * `options`.
   */
  onValueChange(value: NoInfer<Value>): void
  options: Option[]
  className?: string
}

interface Segment<Value extends string> extends RadioOption<Value> {
  /** Beside the label; 0 is left out. */
  count?: number
}

export function RadioGroup<Value extends string>({
  value,
  onValueChange,
  options,
  className,
  ...rest
}: ChoiceProps<Value>) {
  // Radio inputs of one name form a group, within which the browser moves by arrow keys. A
  // generated name keeps two groups on the same page apart.
  const name = useId()
  return (
    <div {...rest} role="radiogroup" className={classNames('flex flex-col gap-2', className)}>
      {options.map((option) => (
        <label key={option.value} className="ui-choice">
          <input
            type="radio"
            name={name}
            className="ui-box"
            disabled={option.disabled}
            checked={option.value === value}
            onChange={() => onValueChange(option.value)}
          />
          <span className="min-w-0">
            {option.label}
            {option.description && <span className="ui-option-description">{option.description}</span>}
          </span>
        </label>
      ))}
    </div>
  )
}

/** Two to four short options side by side. With `iconsOnly`, their texts are for screen readers alone. */
export function SegmentedControl<Value extends string>({
  value,
  onValueChange,
  options,
  iconsOnly,
  className,
  ...rest
}: ChoiceProps<Value, Segment<Value>> & { iconsOnly?: boolean }) {
  // The inputs need a shared name here too: `sr-only` hides them from sight alone, and they still
  // take focus and keys.
  const name = useId()
  return (
    <div {...rest} role="radiogroup" className={classNames('ui-segments', className)}>
      {options.map((option) => (
        <label key={option.value} title={option.hint ?? (iconsOnly ? option.label : undefined)}>
          <input
            type="radio"
            name={name}
            className="sr-only"
            disabled={option.disabled}
            checked={option.value === value}
            onChange={() => onValueChange(option.value)}
          />
          {option.icon}
          <span className={iconsOnly ? 'sr-only' : 'truncate'}>{option.label}</span>
          {option.count ? <small>{option.count}</small> : null}
        </label>
      ))}
    </div>
  )
}
