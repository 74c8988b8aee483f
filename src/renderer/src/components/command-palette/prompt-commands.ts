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
      // Behind another page nobody would see what has come into the message.
      ui.closePages()
      ui.setPendingInsertText(`${texts.t(`quickPrompts.${name}`, { ns: 'layout' })}\n\n`)
    },
  }))
}
