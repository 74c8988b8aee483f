import { Sparkles } from 'lucide-react'
import { useUIStore } from '../../stores/ui-store.ts'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

const PROMPTS = [
  ['explainCode', 'Explain the following code in detail, including what it does and how it works:'],
  ['findBugs', 'Review the following code for bugs, edge cases, and potential issues:'],
  ['addErrorHandling', 'Add comprehensive error handling to the following code:'],
  ['writeTests', 'Write thorough unit tests for the following code:'],
  ['refactor', 'Refactor the following code for better readability and maintainability:'],
  ['addTypes', 'Add proper TypeScript types and interfaces to the following code:'],
] as const

export function promptCommands(): Command[] {
  return PROMPTS.map(([label, prompt]) => ({
    label: paletteText(label),
    icon: Sparkles,
    run: () => useUIStore.getState().setPendingInsertText(`${prompt}\n\n`),
  }))
}
