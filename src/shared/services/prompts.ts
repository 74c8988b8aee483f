/*
 * Lists prompts and loads one's text by name; only loading can answer a failure.
 */
import type { OrFailed } from '../answers.ts'

export interface PromptLibrary {
  listPrompts(): string[]
  loadPrompt(args: { name: string }): OrFailed<{ content: string }>
}
