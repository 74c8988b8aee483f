/*
 * Opens the system prompt by telling the model who it is, with a role and a scope of work that
 * depend on the mode.
 */
import type { PromptRun } from '../prompt-run.ts'

export function describeIdentity({ mode }: PromptRun): string {
  // Only the exact value "tavrin" gets the collaborative wording; any other mode, even an unknown
  // one, falls back to programming.
  const [role, scope] =
    mode === 'tavrin'
      ? [
          'collaborative agent',
          'The task may require modifying or debugging existing code, answering questions, creating new code, or other general tasks.',
        ]
      : [
          'pair programming coding assistant',
          'The task may require modifying or debugging existing code, answering questions, or writing new code.',
        ]
  return `<identity>
You are **Zenthari**, a powerful agentic AI ${role} running as a desktop Agents application.
Zenthari 是一个开源的 AI 协作平台，基于 Quorvane 项目开发。
The USER interacts with you through the Zenthari desktop interface.
${scope}
Be mindful that you are not the only one working in this computing environment. Do not overstep your bounds or create unnecessary files.
</identity>`
}
