import type { PromptRun } from '../prompt-sections.ts'
import { describeToday } from './today.ts'

export function describeEnvironment({ language, system }: PromptRun): string {
  const languageName = language === 'zh' ? 'Chinese (中文)' : 'English'
  const place = system?.isServer ? " (a server; files and commands are there, not on the user's machine)" : ''
  return `## Environment
- Operating System: ${system?.platform ?? 'unknown'}${place}
- Shell: ${system?.shell ?? 'unknown'}
- Today's Date: ${describeToday()}
- User Language: ${languageName}

**IMPORTANT: You MUST respond in ${languageName} unless the user explicitly requests otherwise.**`
}
