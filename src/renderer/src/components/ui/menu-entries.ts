import type { ReactNode } from 'react'

/** What a menu offers, the same for one that drops from a button and one at the pointer. */
export type MenuEntry =
  | MenuCommand
  | MenuCheck
  | MenuChoice
  | (MenuLabel & {
      type: 'submenu'
      entries: MenuEntries
      /** Shown at the right end of the entry, unless it is 0. */
      count?: number
    })
  | { type: 'heading'; label: string }
  | { type: 'rule' }

/** An entry under a condition may be written `isOpen && {…}`. */
export type MenuEntries = (MenuEntry | false | null | undefined)[]

export interface MenuLabel {
  label: string
  icon?: ReactNode
  description?: string
  disabled?: boolean
}

export interface MenuCommand extends MenuLabel {
  type?: undefined
  shortcut?: string
  destructive?: boolean
  onSelect(): void
}

export interface MenuCheck extends MenuLabel {
  type: 'check'
  checked: boolean
  /** Leaves the menu open, so that several can be ticked. */
  keepsOpen?: boolean
  onCheckedChange(checked: boolean): void
}

export interface MenuChoice {
  type: 'choice'
  /** Stands above the options. */
  label?: string
  value: string
  options: (MenuLabel & { value: string })[]
  onValueChange(value: string): void
}
