/** Brings what came of a run to where it was asked for, unless its agent has done so itself. */
import { nanoid } from 'nanoid'
import type { PluginChat } from '#shared/services/bots.ts'
import type { CronFiredEvent, CronRun } from '#shared/services/jobs.ts'
import { texts } from '../../locales/texts.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { type NotifyType, useNotifyStore } from '../../stores/notify-store.ts'
import { tellOutside } from '../agent/desktop-notice.ts'
import { whenSessionRests } from '../agent/runs.ts'
import { tellOutsiders } from '../bots/outside-text.ts'
import { sayInChat } from '../bots/say-in-chat.ts'
import { channelOf } from './maker.ts'
import { noticeOf } from './notice.ts'

export interface Result {
  run: CronRun
  /** All that the agent has written. */
  output: string
  /** By its agent. */
  isDelivered: boolean
}

export function deliverResult(job: CronFiredEvent, result: Result): void {
  const { status } = result.run
  if (status === 'aborted') return
  const channel = channelOf(job)
  if (channel) void sendResult(channel, job, result)
  else if (job.deliveryMode === 'session') void addToConversation(job, result)
  // Silence would be taken for "nothing to report".
  else if (!result.isDelivered && (job.deliveryMode !== 'none' || status === 'error')) showResult(job, result)
}

/** Its owner hears of it where the chat does not. */
async function sendResult(channel: PluginChat, job: CronFiredEvent, result: Result): Promise<void> {
  const { status } = result.run
  if (result.isDelivered || (job.deliveryMode === 'none' && status !== 'error')) return
  const told = tellResult(result.run, result.output)
  try {
    await sayInChat(channel, `⏰ ${job.name}\n\n${status === 'error' ? tellOutsiders(told) : told}`)
  } catch (error) {
    console.warn('[CronAgent] A result did not reach its chat:', error)
    showResult(job, result)
  }
}

function showResult({ jobId, name }: CronFiredEvent, { run, output }: Result): void {
  const type: NotifyType = run.status === 'error' ? 'error' : run.error ? 'warning' : 'success'
  const told = tellResult(run, output)
  useNotifyStore.getState().push(name, told, {
    ...noticeOf(jobId),
    type,
    isMarkdown: run.status !== 'error',
  })
  void tellOutside(name, told)
}

function tellResult({ status, error }: CronRun, output: string): string {
  const parts = status === 'error' ? [error] : [output, error]
  return parts.filter(Boolean).join('\n\n') || texts.t('run.noOutput', { ns: 'jobs' })
}

async function addToConversation(job: CronFiredEvent, result: Result): Promise<void> {
  const sessionId = job.deliveryTarget ?? job.sessionId
  const find = () => findSession(useChatStore.getState(), sessionId ?? null)
  if (sessionId && !find()) await useChatStore.getState().loadSessionRow(sessionId)
  const add = () => {
    // It may have been deleted, also while it worked.
    if (!sessionId || !find()) return result.isDelivered || showResult(job, result)
    const content = describeResult(job.name, result)
    const message = { id: nanoid(), role: 'user' as const, source: 'job' as const, content }
    useChatStore.getState().addMessage(sessionId, { ...message, createdAt: Date.now() })
  }
  // Between an answer and the results of its tool calls it would tear the two apart.
  if (sessionId) whenSessionRests(sessionId, add)
  else add()
}

/** Models read it as it stands; for people, `JobResult` shows it. */
function describeResult(name: string, { run, output }: Result): string {
  const { status, toolCallCount: count } = run
  const state = texts.t(`status.${status}`, { ns: 'jobs' })
  const heading = texts.t('run.heading', { ns: 'jobs', name, state, count })
  const mark = status === 'error' ? '**Error:** ' : ''
  return `<system-reminder>\n${heading}\n</system-reminder>\n\n${mark}${tellResult(run, output)}`
}
