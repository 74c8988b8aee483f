/*
 * Wraps the user's own instructions, untrimmed and unchanged, in a tag that ranks them above the
 * rest, or gives undefined without any.
 */
import type { PromptRun } from '../prompt-run.ts'

export function describeUserRules({
  userSystemPrompt,
}: Pick<PromptRun, 'userSystemPrompt'>): string | undefined {
  if (!userSystemPrompt) return undefined
  return `<user_rules>
The following are user-defined rules that you MUST ALWAYS FOLLOW WITHOUT ANY EXCEPTION. These rules take precedence over any other instructions.
${userSystemPrompt}
</user_rules>`
}
