/** What the agent of a job is told besides its own instructions. */
import { nanoid } from 'nanoid'
import type { CronFiredEvent } from '#shared/services/jobs.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'

export function describeJob(
  { jobId, prompt, deliveryMode }: CronFiredEvent,
  agentName: string,
): UnifiedMessage {
  const content = [
    `You are a scheduled task assistant running cron job (ID: ${jobId}).`,
    `Agent: ${agentName}`,
    `Now: ${new Date()}`,
    '',
    '## Your Task',
    prompt,
    ...(deliveryMode === 'none' ? [] : ['', '## Delivery Instructions', DELIVERY]),
    '',
    'Begin working on this task now.',
  ].join('\n')
  return { id: nanoid(), role: 'user', content, createdAt: Date.now() }
}

const DELIVERY = `Write the result as text and, in the same turn, call **Notify** EXACTLY ONCE with a friendly summary of it. Do NOT call Notify more than once. Stop after calling Notify.

Match the language of the task: a Chinese task gets a Chinese reply, an English task an English one. Be warm and friendly.`
