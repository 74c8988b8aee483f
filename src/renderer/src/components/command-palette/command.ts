import type { LucideIcon } from 'lucide-react'

export interface Command {
  /** The command's name, which the search also looks through. */
  label: string
  icon: LucideIcon
  /** Only shown beside the name; `features/shortcuts.ts` listens for the keys. */
  keys?: string
  isDestructive?: boolean
  run(): void
}
