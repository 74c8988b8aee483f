import { useUIStore } from '../../stores/ui-store.ts'
import { modes } from '../layout/modes.ts'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

const LABELS = { chat: 'switchToChat', tavrin: 'switchToTavrin', code: 'switchToCode' } as const

export function modeCommands(): Command[] {
  const { mode, setMode } = useUIStore.getState()
  return modes
    .filter(({ value }) => value !== mode)
    .map(({ value, icon }) => ({ label: paletteText(LABELS[value]), icon, run: () => setMode(value) }))
}
