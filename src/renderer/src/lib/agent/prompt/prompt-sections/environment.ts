import type { PromptRun } from '../prompt-sections.ts'
import { describeToday } from './today.ts'

/**
 * By the beginning of the browser's name for the platform. The shells are those in which the host runs commands:
 * elsewhere than on Windows that is plain sh, which on many systems refuses what only bash understands.
 */
const SYSTEMS = [
  { platform: 'win', name: 'Windows', shell: 'cmd.exe' },
  { platform: 'mac', name: 'macOS', shell: 'sh' },
  { platform: 'linux', name: 'Linux', shell: 'sh' },
]

export function describeEnvironment({ language }: PromptRun): string {
  const platform = navigator.platform || 'unknown'
  const system = SYSTEMS.find((known) => platform.toLowerCase().startsWith(known.platform))
  const languageName = language === 'zh' ? 'Chinese (中文)' : 'English'
  return `## Environment
- Operating System: ${system?.name ?? platform}
- Shell: ${system?.shell ?? 'sh'}
- Today's Date: ${describeToday()}
- User Language: ${languageName}

**IMPORTANT: You MUST respond in ${languageName} unless the user explicitly requests otherwise.**`
}
