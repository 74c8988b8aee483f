/*
 * Fills the rules of plan mode with the button labels that the user's own window shows, or gives
 * undefined when the run is not planning.
 */
import { fillText } from '../../../../locales/fill.ts'
import type { PromptRun } from '../prompt-run.ts'
import { windowTexts } from '../window-texts.ts'
import rules from './plan-mode.md?raw'

export function describePlanMode(run: PromptRun): string | undefined {
  if (!run.planMode) return undefined
  const { tavrin, chat } = windowTexts(run)
  const { approve, implement } = tavrin.plan
  return fillText(rules, { approve, implement, exit: chat.input.exitPlanMode })
}
