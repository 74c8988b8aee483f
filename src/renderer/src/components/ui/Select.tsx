/*
 * Lets the user pick one value from a popup list, whose options may stand alone or under headings.
 * The caller holds the value; `Select` translates it for the radix-ui primitive and translates the
 * answer back. The trigger shows what `findOption` finds for that value, while `Option` draws each
 * entry of the list.
 */
import { Check, ChevronDown } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

export interface SelectOption<Value extends string = string> {
  value: Value
  label: string
  description?: string
  icon?: ReactNode
  disabled?: boolean
}

export interface SelectGroup<Value extends string = string> {
  /**
   * Also the React key of the group, beside the values of options without a group, so it must
   * differ from those and from other headings.
   */
  heading: string
  options: SelectOption<Value>[]
}

export type SelectProps<Value extends string> = Named & {
  value: Value | undefined
  onValueChange(value: NoInfer<Value>): void
  /**
   * Single options and groups may be mixed; they appear in the order given.
   */
  options: (SelectOption<Value> | SelectGroup<Value>)[]
  placeholder?: string
  disabled?: boolean
  className?: string
}

/** Stands for the empty text, which here may be a value like any other. The primitive keeps that for "nothing chosen". */
const EMPTY = '\u0000'

export function Select<Value extends string>({
  value,
  onValueChange,
  options,
  placeholder,
  disabled,
  className,
  ...rest
}: SelectProps<Value>) {
  // Found from the props and not from the list, so the trigger has its icon and label even while
  // the popup is closed.
  const chosen = findOption(options, value)
  return (
    <Primitive.Root
      value={value === undefined ? '' : value || EMPTY}
      onValueChange={(next) => onValueChange((next === EMPTY ? '' : next) as Value)}
      disabled={disabled}
    >
      <Primitive.Trigger {...rest} className={classNames('ui-input ui-select', className)}>
        {chosen?.icon}
        <span className="truncate">
          <Primitive.Value placeholder={placeholder}>{chosen?.label}</Primitive.Value>
        </span>
        <ChevronDown aria-hidden />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-label={rest['aria-label']}
          aria-labelledby={rest['aria-labelledby']}
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          className="ui-popup min-w-(--radix-select-trigger-width)"
        >
          <Primitive.Viewport className="max-h-(--radix-select-content-available-height)">
            {options.map((option) =>
              'options' in option ? (
                <Primitive.Group key={option.heading}>
                  <Primitive.Label className="ui-option-heading">{option.heading}</Primitive.Label>
                  {option.options.map((inner) => (
                    <Option key={inner.value} {...inner} />
                  ))}
                </Primitive.Group>
              ) : (
                <Option key={option.value} {...option} />
              ),
            )}
          </Primitive.Viewport>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

/**
 * Takes the caller's own value, with an empty text left as it is and not turned into `EMPTY`.
 * Gives undefined when nothing matches.
 */
export function findOption<Value extends string>(
  options: SelectProps<Value>['options'],
  value: Value | undefined,
): SelectOption<Value> | undefined {
  // Groups are opened into one flat list, told apart from options by their `options` key. Of two
  // equal values the first one wins.
  return options
    .flatMap((option) => ('options' in option ? option.options : option))
    .find((option) => option.value === value)
}

/**
 * The value must be translated just as in `Select`, or an option with the empty text would not be
 * marked as chosen; the primitive also refuses items with an empty value. `textValue` lets typing
 * find the option by its label without the description.
 */
function Option({ value, label, description, icon, disabled }: SelectOption) {
  return (
    <Primitive.Item value={value || EMPTY} disabled={disabled} textValue={label} className="ui-option pr-7">
      {icon}
      <span className="min-w-0 flex-1">
        <Primitive.ItemText>{label}</Primitive.ItemText>
        {description && <span className="ui-option-description">{description}</span>}
      </span>
      <Primitive.ItemIndicator className="absolute right-2">
        <Check aria-hidden className="size-3.5 text-accent-ink" />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  )
}
