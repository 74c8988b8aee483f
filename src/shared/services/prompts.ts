import type { Failed } from '../answers.ts'

export interface PromptLibrary {
  listPrompts(): string[]
  loadPrompt(args: { name: string }): { content: string; error?: undefined } | Failed
}
