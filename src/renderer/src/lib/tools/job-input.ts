/** Reads what agents give for a scheduled job, except its schedule. */
import type { DeliveryMode } from '#shared/services/jobs.ts'
import { text } from './define-tool.ts'
import { scheduleSchema } from './job-schedule.ts'
import { resolveToolPath } from './tool-paths.ts'
import type { ToolContext } from './tool-types.ts'

type Input = Record<string, unknown>

export const given = (value: unknown): string | undefined => (value ? String(value) : undefined)

export function required(input: Input, name: string): string {
  const value = given(input[name])
  if (!value) throw new Error(`${name} is required`)
  return value
}

export const TASK_FIELDS = {
  name: text('Human-readable name for this job (shown in UI)'),
  schedule: scheduleSchema,
  prompt:
    text(`The instruction that the agent carries out when the job fires. It sees nothing of this conversation, so give clear, actionable instructions, and state the tone and the output format. Examples:
- "Remind the user in one friendly sentence to drink some water."
- "Run npm run build. If it fails, report the errors and fix them."
- "Look through logs/app.log for errors of the last hour and summarize them in a short list."
- "Run the linter and report the number of warnings per rule."
The agent has access to: Read, Write, Edit, Bash, Glob, Grep, Notify, and plugin messaging tools.`),
  agentId: text('SubAgent to use. Defaults to CronAgent. Use any registered sub-agent name.'),
  model: text('Model override for this job. Defaults to provider settings.'),
  workingFolder: text('Working directory for the Agent (defaults to current session working folder)'),
  deliveryMode: text(
    '"desktop" (toast notification), "session" (inject into session), or "none". Default: "desktop"',
  ),
  deliveryTarget: text('Session ID for deliveryMode="session". Defaults to current session.'),
  deleteAfterRun: {
    type: 'boolean',
    description: 'Auto-delete after first run. Default: true for "at", false for others.',
  },
  maxIterations: { type: 'number', description: 'Max agent loop iterations. Default: 15.' },
}

/** The folder in which a job runs. Jobs run on this machine, so the folder of a conversation on a server does not count. */
export function readFolder(
  input: unknown,
  { workingFolder, sshConnectionId }: ToolContext,
): string | undefined {
  const place = sshConnectionId ? {} : { workingFolder }
  // The folder is kept as a whole path: when the job runs, nobody knows any more beside which folder "~" or "mail" was said.
  return given(input) ? resolveToolPath(input, place) : place.workingFolder
}

/** Fails for an unknown mode, with which the result would go elsewhere than it was promised. */
export function readDeliveryMode(input: unknown): DeliveryMode | undefined {
  const mode = given(input)
  if (mode === undefined || mode === 'desktop' || mode === 'session' || mode === 'none') return mode
  throw new Error('deliveryMode must be "desktop", "session" or "none"')
}

/** Reads the chat for a job's result. Fails where only the bot or only the chat is given. */
export function readChannel(input: Input) {
  const [pluginId, pluginChatId] = [given(input.pluginId), given(input.pluginChatId)]
  if (!pluginId && !pluginChatId) return {}
  if (!pluginId || !pluginChatId) throw new Error('pluginId and pluginChatId are only of use together')
  return { pluginId, pluginChatId }
}
