import type { PromptRun } from '../prompt-run.ts'
import rules from './running-commands.md?raw'

export const describeCommands = ({ system }: PromptRun): string => `<running_commands>
You can run terminal commands on ${system?.isServer ? 'the server' : "the user's machine"}.
${rules.trimEnd()}
</running_commands>`
