/*
 * Offers a switch to each shown mode but the current one, and nothing while the chat is hidden.
 * The stores are read at the call, so the list must be built again after a change.
 */
import { useSettingsStore } from '../../stores/settings-store.ts'
import { isChatHidden, useUIStore } from '../../stores/ui-store.ts'
import { chooseMode } from '../layout/choose-mode.ts'
import { shownModes } from '../layout/modes.ts'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

const LABELS = { chat: 'switchToChat', tavrin: 'switchToTavrin', code: 'switchToCode' } as const

export function modeCommands(): Command[] {
  const ui = useUIStore.getState()
  if (isChatHidden(ui)) return []
  return shownModes(useSettingsStore.getState().devMode)
    .filter(({ value }) => value !== ui.mode)
    .map(({ value, icon }) => ({ label: paletteText(LABELS[value]), icon, run: () => chooseMode(value) }))
}
