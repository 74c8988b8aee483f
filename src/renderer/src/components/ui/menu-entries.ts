import type { ReactNode } from 'react'

/** What a menu offers, the same for one that drops from a button and one at the pointer. */
export type MenuEntry =
  | MenuCommand
  | MenuCheck
  | MenuChoice
  | { type: 'submenu'; label: string; icon?: ReactNode; disabled?: boolean; entries: MenuEntries }
  | { type: 'heading'; label: string }
  | { type: 'rule' }

/** An entry under a condition may be written `isOpen && {…}`. */
export type MenuEntries = (MenuEntry | false | null | undefined)[]

export interface MenuCommand {
  type?: undefined
  label: string
  icon?: ReactNode
  description?: string
  shortcut?: string
  destructive?: boolean
  disabled?: boolean
  onSelect(): void
}

export interface MenuCheck {
  type: 'check'
  label: string
  icon?: ReactNode
  checked: boolean
  disabled?: boolean
  /** Leaves the menu open, so that several can be ticked. */
  keepsOpen?: boolean
  onCheckedChange(checked: boolean): void
}

export interface MenuChoice {
  type: 'choice'
  value: string
  options: { value: string; label: string; icon?: ReactNode; description?: string }[]
  keepsOpen?: boolean
  onValueChange(value: string): void
}
