/*
 * Defines the work modes that the window offers, and which of them are shown.
 */
import { Braces, Briefcase, MessageCircle } from 'lucide-react'
import type { WorkMode } from '../../stores/ui-store.ts'

/** In the order of their keys: Ctrl+1, Ctrl+2, Ctrl+3. */
export const modes = [
  { value: 'chat', labelKey: 'mode.chat', icon: MessageCircle },
  { value: 'tavrin', labelKey: 'mode.tavrin', icon: Briefcase },
  { value: 'code', labelKey: 'mode.code', icon: Braces },
] as const satisfies { value: WorkMode; labelKey: string; icon: unknown }[]

/**
 * Filtering keeps the order, so without `devMode` 'chat' is still first and 'tavrin' second, as
 * their keys say.
 */
export const shownModes = (devMode: boolean) => modes.filter(({ value }) => value !== 'code' || devMode)
