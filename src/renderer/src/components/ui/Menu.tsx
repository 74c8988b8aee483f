/*
 * Draws dropdown and context menus from one list of entry data. Each exported component sets up
 * its own Radix root, trigger and popup, then hands the entries and its family of Radix parts to a
 * shared renderer. That renderer picks the parts by the type of each entry, and calls itself for
 * submenus. The family is passed all the way down because Radix parts find their menu through the
 * context of their own kind, so the two must not be mixed.
 */
import { Check, ChevronRight } from 'lucide-react'
import { ContextMenu as ContextPrimitive, DropdownMenu as DropdownPrimitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { Keys } from './Keys.tsx'
import type { MenuEntries, MenuEntry, MenuLabel } from './menu-entries.ts'

interface MenuProps {
  /** A function is asked only when the menu opens. */
  entries: MenuEntries | (() => MenuEntries)
  /** Dropdown: the button that opens it. Context menu: the area that it belongs to. */
  children: ReactNode
  onOpenChange?(open: boolean): void
  /** Called when the menu is gone. The focus then goes back, unless the event's default is prevented. */
  onCloseAutoFocus?(event: Event): void
}

/**
 * The child must be a single element that accepts a ref and props, since `asChild` merges the
 * trigger into it instead of adding a button.
 */
export function DropdownMenu({
  entries,
  children,
  onOpenChange,
  onCloseAutoFocus,
  side = 'bottom',
  align = 'start',
}: MenuProps & { side?: 'top' | 'right' | 'bottom' | 'left'; align?: 'start' | 'center' | 'end' }) {
  return (
    <DropdownPrimitive.Root onOpenChange={onOpenChange}>
      <DropdownPrimitive.Trigger asChild>{children}</DropdownPrimitive.Trigger>
      <DropdownPrimitive.Portal>
        <DropdownPrimitive.Content
          loop
          side={side}
          align={align}
          sideOffset={4}
          collisionPadding={8}
          className="ui-popup ui-menu"
          onCloseAutoFocus={onCloseAutoFocus}
        >
          <Entries of={entries} parts={DropdownPrimitive} />
        </DropdownPrimitive.Content>
      </DropdownPrimitive.Portal>
    </DropdownPrimitive.Root>
  )
}

/**
 * Takes no side or alignment, because Radix opens a context menu at the pointer.
 */
export function ContextMenu({ entries, children, onOpenChange, onCloseAutoFocus }: MenuProps) {
  return (
    <ContextPrimitive.Root onOpenChange={onOpenChange}>
      <ContextPrimitive.Trigger asChild>{children}</ContextPrimitive.Trigger>
      <ContextPrimitive.Portal>
        <ContextPrimitive.Content
          loop
          collisionPadding={8}
          className="ui-popup ui-menu"
          onCloseAutoFocus={onCloseAutoFocus}
        >
          <Entries of={entries} parts={ContextPrimitive} />
        </ContextPrimitive.Content>
      </ContextPrimitive.Portal>
    </ContextPrimitive.Root>
  )
}

/** Both kinds of menu are made of the same parts. */
type Parts = typeof DropdownPrimitive | typeof ContextPrimitive

/**
 * Rendered inside the popup, which Radix mounts only while it is open; that is what delays the
 * call of a function. A render during that time calls it again, so it should only build the list
 * and change nothing.
 */
function Entries({ of: entries, parts }: { of: MenuProps['entries']; parts: Parts }) {
  const list = typeof entries === 'function' ? entries() : entries
  // An empty entry draws nothing but still uses up its index: `[a, false, b]` gives the keys 0 and
  // 2, so `b` keeps its key if the middle entry appears later.
  return list.map((entry, index) =>
    // A menu's entries keep their places while it is open.
    // biome-ignore lint/suspicious/noArrayIndexKey: they have no name of their own
    entry ? <Entry key={index} entry={entry} parts={parts} /> : null,
  )
}

function Entry({ entry, parts }: { entry: MenuEntry; parts: Parts }) {
  switch (entry.type) {
    // An entry without a type is a plain command. Radix closes the menu after `onSelect`, unless
    // the handler prevents the event's default.
    case undefined:
      return (
        <parts.Item
          className="ui-option"
          data-danger={entry.destructive || undefined}
          disabled={entry.disabled}
          onSelect={entry.onSelect}
        >
          <Label {...entry} />
          {entry.shortcut && <Keys keys={entry.shortcut} />}
        </parts.Item>
      )
    // Preventing the default of the select event only keeps the menu open; Radix still calls
    // `onCheckedChange`.
    case 'check':
      return (
        <parts.CheckboxItem
          className="ui-option"
          checked={entry.checked}
          disabled={entry.disabled}
          onCheckedChange={entry.onCheckedChange}
          onSelect={(event) => entry.keepsOpen && event.preventDefault()}
        >
          <Label {...entry} />
          <Tick parts={parts} />
        </parts.CheckboxItem>
      )
    // Option values serve as React keys too, so they must be unique within the group. Choosing one
    // closes the menu, as nothing here prevents it.
    case 'choice':
      return (
        <parts.RadioGroup aria-label={entry.label} value={entry.value} onValueChange={entry.onValueChange}>
          {entry.label && <parts.Label className="ui-option-heading">{entry.label}</parts.Label>}
          {entry.options.map((option) => (
            <parts.RadioItem
              key={option.value}
              value={option.value}
              className="ui-option"
              disabled={option.disabled}
            >
              <Label {...option} />
              <Tick parts={parts} />
            </parts.RadioItem>
          ))}
        </parts.RadioGroup>
      )
    // Goes back through the same renderer, so submenus can nest, and a function for their entries
    // waits until the submenu opens. A count of 0 is left out; with `&&` React would print the
    // zero.
    case 'submenu':
      return (
        <parts.Sub>
          <parts.SubTrigger className="ui-option" disabled={entry.disabled}>
            <Label {...entry} />
            {entry.count ? <small className="facts">{entry.count}</small> : null}
            <ChevronRight aria-hidden />
          </parts.SubTrigger>
          <parts.Portal>
            <parts.SubContent
              loop
              className="ui-popup ui-menu ui-submenu"
              sideOffset={4}
              collisionPadding={8}
            >
              <Entries of={entry.entries} parts={parts} />
            </parts.SubContent>
          </parts.Portal>
        </parts.Sub>
      )
    case 'heading':
      return <parts.Label className="ui-option-heading">{entry.label}</parts.Label>
    case 'rule':
      return <parts.Separator className="ui-option-rule" />
  }
}

/**
 * Callers spread a whole entry or option into it; only these three fields are used.
 */
function Label({ icon, label, description }: MenuLabel) {
  return (
    <>
      {icon}
      <span className="min-w-0 flex-1">
        {label}
        {description && <span className="ui-option-description">{description}</span>}
      </span>
    </>
  )
}

/**
 * Must stand inside a checkbox or radio item, whose state decides whether the indicator is drawn.
 * The outer span keeps its width without a tick, so labels do not shift when the choice changes.
 */
function Tick({ parts }: { parts: Parts }) {
  return (
    <span className="flex w-3.5 shrink-0">
      <parts.ItemIndicator>
        <Check aria-hidden className="size-3.5 text-accent-ink" />
      </parts.ItemIndicator>
    </span>
  )
}
