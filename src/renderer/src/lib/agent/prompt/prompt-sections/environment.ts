/*
 * Writes the prompt's section on operating system, shell, date and answer language. The system
 * part stands on its own because the prompts of sub-agents and teammates use it too.
 */
import type { AgentSystem } from '../agent-system.ts'
import type { PromptRun } from '../prompt-run.ts'
import { describeToday } from './today.ts'

export function describeEnvironment({ language, system, isForVisitors }: PromptRun): string {
  // Visitors get no language rule, so the configured language is not forced on them.
  if (isForVisitors) return `## Environment\n${describeSystem(system)}`
  // Every value but "zh" gives English, so "de" does too.
  const languageName = language === 'zh' ? 'Chinese (中文)' : 'English'
  return `## Environment
${describeSystem(system)}
- User Language: ${languageName}

**IMPORTANT: You MUST respond in ${languageName} unless the user explicitly requests otherwise.**`
}

/** Models write commands for this system, and are asked about things that depend on today's date. */
export function describeSystem(system: AgentSystem | undefined): string {
  const server = system?.name ? `the server "${system.name}"` : 'a server'
  const place = system?.isServer
    ? ` (${server}; files and commands are there, not on the user's machine. MCP tools work on the user's machine.)`
    : ''
  return `- Operating System: ${system?.platform ?? 'unknown'}${place}
- Shell: ${system?.shell ?? 'unknown'}
- Today's Date: ${describeToday()}`
}
