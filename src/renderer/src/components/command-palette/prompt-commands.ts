/*
 * Turns each listed prompt into a command that puts its text into the message field. The label is
 * translated when the list is built, the prompt only when the command runs. Two line breaks
 * separate it from what the user adds.
 */
import { Sparkles } from 'lucide-react'
import type { quickPrompts } from '../../locales/en/layout/command-palette.ts'
import { texts } from '../../locales/texts.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

const PROMPTS: (keyof typeof quickPrompts)[] = [
  'explainCode',
  'findBugs',
  'addErrorHandling',
  'writeTests',
  'refactor',
  'addTypes',
]

export function promptCommands(): Command[] {
  return PROMPTS.map((name) => ({
    label: paletteText(name),
    icon: Sparkles,
    run() {
      const ui = useUIStore.getState()
      // The prompt is put into the message field, which a full page would hide.
      ui.closePages()
      ui.setPendingInsertText(`${texts.t(`quickPrompts.${name}`, { ns: 'layout' })}\n\n`)
    },
  }))
}
