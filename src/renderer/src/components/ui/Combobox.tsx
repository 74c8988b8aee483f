/*
 * Draws a button with the chosen option and, in a popover below it, a list that is filtered by
 * typing. Options, single or in groups, are turned into list items by one recursive function;
 * choosing an item reports its value to the caller, who holds it, and closes the popover. The
 * popover's content is mounted anew when it opens, so the search starts out empty and the list
 * scrolls to the current choice again.
 */
import { Check, ChevronsUpDown } from 'lucide-react'
import { Popover as Primitive } from 'radix-ui'
import { useState } from 'react'
import { CommandGroup, CommandItem, CommandList } from './Command.tsx'
import { classNames } from './class-names.ts'
import { findOption, type SelectGroup, type SelectOption, type SelectProps } from './Select.tsx'
import { leaveEscapeToField } from './typing-keys.ts'

export type ComboboxProps<Value extends string> = SelectProps<Value> & {
  /**
   * Names the popup and its list, and is the search field's placeholder too.
   */
  searchLabel: string
  emptyText: string
}

/** A `Select` with a search field, for more options than one sees at a glance. */
export function Combobox<Value extends string>({
  value,
  onValueChange,
  options,
  placeholder,
  disabled,
  className,
  searchLabel,
  emptyText,
  ...rest
}: ComboboxProps<Value>) {
  const [isOpen, setOpen] = useState(false)
  // Without a match, the trigger shows the placeholder and is marked with `data-placeholder` for
  // styling.
  const chosen = findOption(options, value)

  // Calls itself for the options of a group. As label and description go in as keywords, the value
  // is not searched: an option "German" with the value "de" is found by "ger", but not by "de".
  const draw = (option: SelectOption<Value> | SelectGroup<Value>) =>
    'options' in option ? (
      <CommandGroup key={option.heading} heading={option.heading}>
        {option.options.map(draw)}
      </CommandGroup>
    ) : (
      <CommandItem
        key={option.value}
        value={option.value}
        keywords={[option.label, option.description ?? '']}
        icon={option.icon}
        description={option.description}
        disabled={option.disabled}
        onSelect={() => {
          // Takes the value from the option, since the library passes on a plain string, which
          // would lose the type `Value`. Choosing the current option again is reported as well.
          onValueChange(option.value)
          setOpen(false)
        }}
      >
        <span className="flex items-center gap-2">
          <span className="min-w-0 flex-1">{option.label}</span>
          {option.value === value && <Check aria-hidden className="size-3.5 text-accent-ink" />}
        </span>
      </CommandItem>
    )

  return (
    <Primitive.Root open={isOpen} onOpenChange={setOpen}>
      <Primitive.Trigger
        {...rest}
        role="combobox"
        aria-expanded={isOpen}
        disabled={disabled}
        data-placeholder={chosen ? undefined : ''}
        className={classNames('ui-input ui-select', className)}
      >
        {chosen?.icon}
        <span className="truncate">{chosen?.label ?? placeholder}</span>
        <ChevronsUpDown aria-hidden />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-label={searchLabel}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          onEscapeKeyDown={leaveEscapeToField}
          className="ui-popup flex max-h-[min(360px,var(--radix-popover-content-available-height,360px))] min-w-[max(220px,var(--radix-popover-trigger-width))] flex-col p-0"
        >
          <CommandList label={searchLabel} emptyText={emptyText} defaultValue={value}>
            {options.map(draw)}
          </CommandList>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
