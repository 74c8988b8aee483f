import type { LucideIcon } from 'lucide-react'

export interface Command {
  /** As the user reads it, and finds it by. */
  label: string
  icon: LucideIcon
  /** Only told here; the list of shortcuts listens for it. */
  keys?: string
  isDestructive?: boolean
  run(): void
}
