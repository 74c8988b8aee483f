/** Brings what came of a run to where it was asked for, unless its agent has done so itself. */
import { nanoid } from 'nanoid'
import { ChannelError } from '#shared/channel/client.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginChat } from '#shared/services/bots.ts'
import {
  type CronFiredEvent,
  type CronResult,
  type CronRun,
  CUT_OFF,
  type JobNotice,
  MISSED,
  type PendingResult,
} from '#shared/services/jobs.ts'
import { texts } from '../../locales/texts.ts'
import { nameBot, usePluginStore } from '../../stores/bot-store.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { NoticePlace } from '../../stores/notify-store.ts'
import { showsConversation, useUIStore } from '../../stores/ui-store.ts'
import { whenSessionRests } from '../agent/runs.ts'
import { CANNOT_ANSWER, withoutOwnTags } from '../bots/outside-text.ts'
import { noteSaid, sayInChat } from '../bots/say-in-chat.ts'
import { tellUnanswered } from '../bots/tell-owner.ts'
import { channelOf } from './maker.ts'
import { leadFromNotice, noteResult, showResult, tellResult } from './notice.ts'

export interface Result {
  run: CronRun
  /** All that the agent has written. */
  output: string
  /** Says that the agent was stopped before it had finished. Whoever reads the output has to know that. */
  cutOff?: string | undefined
  /** The agent has delivered the result by itself. */
  isDelivered: boolean
  /** The notice in which the agent has told the result. */
  notice?: JobNotice | undefined
}

/**
 * How the result is still to be delivered. This is stored with the run, and done after the next start if the application
 * ends before.
 */
export function planResult(
  job: CronFiredEvent,
  { run, isDelivered, notice }: Result,
): CronResult | undefined {
  if (run.status === 'aborted') return undefined
  const hasFailed = run.status === 'error'
  const isWanted = job.deliveryMode !== 'none' || hasFailed
  const channel = channelOf(job)
  if (!channel && job.deliveryMode === 'session') return 'waiting'
  if (notice) return 'unread'
  // A job that tells several chats may have failed before it has reached all of them.
  const isTold = isDelivered && (channel !== undefined || !hasFailed)
  // A job that is to deliver nothing still reports a failure: silence would be taken for "nothing to report".
  if (isTold || !isWanted) return undefined
  return channel ? 'waiting' : 'unread'
}

/**
 * Runs whose results this window has delivered or is about to deliver. Each is added before the host hears of its result.
 */
export const inHand = new Set<string>()

/**
 * Delivers a result that nobody had seen when the application or its window was closed. After a lost connection, the host
 * also names results that this window is delivering already.
 */
export async function deliverAgain({ job, result, ...told }: PendingResult): Promise<void> {
  const { id } = told.run
  if (inHand.has(id)) return
  inHand.add(id)
  const channel = channelOf(job)
  if (channel && job.madeBy === 'chat') {
    // The chat also hears that something could not be done at its time, since those to whom it was promised are there.
    if (result === 'waiting' || isLate(told.run)) return sendResult(channel, job, told)
    // All other results are from an earlier version: a chat did not take them, and the bot's owner was told, perhaps months
    // ago.
    return noteResult({ jobId: job.jobId, runId: id, what: 'closed' })
  }
  if (result === 'unread' || told.notice) showResult(job, told)
  if (result === 'waiting') await deliverResult(job, { ...told, isDelivered: false })
}

/** Settles once the result is delivered, which for a chat may take as long as its network is away. */
export async function deliverResult(job: CronFiredEvent, result: Result): Promise<void> {
  const plan = planResult(job, result)
  const channel = channelOf(job)
  if (plan === 'waiting') await (channel ? sendResult(channel, job, result) : addToConversation(job, result))
  else if (plan && !showWay(job, result)) await noteResult({ jobId: job.jobId, what: 'closed' })
}

/**
 * Has a notice lead the user to the result. Answers whether there is a notice: that of the job's agent may have been closed
 * before there was more to read.
 */
function showWay(job: CronFiredEvent, result: Result, place?: NoticePlace): boolean {
  const { output, notice } = result
  if (!notice) return showResult(job, result, place)
  if (leadFromNotice(job.jobId, place ?? (output ? { text: output } : undefined))) return true
  return !place && output !== '' && showResult(job, result)
}

type Told = Pick<Result, 'run' | 'output' | 'cutOff'>

async function sendResult(channel: PluginChat, job: CronFiredEvent, result: Told): Promise<void> {
  const { run } = result
  const text = `⏰ ${job.name}\n\n${describeForChat(job, result)}`
  let failure: unknown
  try {
    await sayInChat(channel, text, { waitsForStart: true })
  } catch (error) {
    // When this window loses its connection, the host gives up the message. It names the result again once there is another
    // connection.
    if (error instanceof ChannelError && error.code === 'CONNECTION_LOST') return void inHand.delete(run.id)
    console.warn('[CronAgent] A result did not reach its chat:', error)
    failure = error
  }
  const note = (what: 'arrived' | 'lost' | 'shown') => noteResult({ jobId: job.jobId, runId: run.id, what })
  if (job.madeBy === 'chat')
    return note(failure === undefined ? 'arrived' : await keepUnsent(job, text, failure))
  // The owner gets a notice when the result did not reach the chat, and when the chat reads no more than that the job has
  // failed.
  const isShown = failure !== undefined || run.status === 'error'
  if (isShown) showResult(job, result)
  return note(isShown ? 'shown' : 'arrived')
}

/**
 * Keeps a result that did not reach its chat. It stands only in the chat's conversation, since a notice must not show what
 * people there have planned.
 */
async function keepUnsent(
  { pluginId = '', sessionId }: CronFiredEvent,
  text: string,
  failure: unknown,
): Promise<'arrived' | 'lost'> {
  const { status = 'stopped' } = usePluginStore.getState().pluginStatuses[pluginId] ?? {}
  const isRunning = status === 'running'
  if (sessionId) await noteSaid(sessionId, text, { reason: errorMessage(failure) })
  // It is no news for the bot's owner that somebody has blocked the bot.
  if (isRunning) return 'lost'
  const reason = texts.t('bots.stopped', { ns: 'chat', name: nameBot(pluginId) })
  if (status === 'stopped') tellUnanswered(pluginId, reason, sessionId)
  return 'arrived'
}

/** Whether the application was closed when the run was due, or during it. */
const isLate = ({ error }: CronRun) => error === MISSED || error === CUT_OFF

/** What the chat reads of a result: nothing of what is wrong on the owner's side. */
function describeForChat(
  { madeBy, prompt, deliveryMode }: CronFiredEvent,
  { run, output, cutOff }: Told,
): string {
  if (run.status === 'error') return [output, CANNOT_ANSWER].filter(Boolean).join('\n\n')
  // How else the owner's own job went, such as what it was not allowed to do, is for him alone.
  if (!isLate(run)) return tellResult(madeBy === 'chat' ? run : { error: cutOff }, output)
  // In the Swedish form, such as "2026-12-31 09:00", a time is read the same everywhere.
  const time = new Date(run.startedAt).toLocaleString('sv', { dateStyle: 'short', timeStyle: 'short' })
  const late = `⚠️ 未能按时完成，原定时间：${time}。\nThis could not be done in time. It was due ${time}.`
  // What was to be done is all that there is to say of a missed reminder. Where the agent delivers its result itself, the
  // prompt tells it how.
  return [late, output || (deliveryMode !== 'none' && prompt)].filter(Boolean).join('\n\n')
}

async function addToConversation(job: CronFiredEvent, result: Result): Promise<void> {
  const sessionId = job.deliveryTarget ?? job.sessionId
  const find = () => findSession(useChatStore.getState(), sessionId ?? null)
  if (sessionId && !find()) await useChatStore.getState().loadSessionRow(sessionId)
  const add = (wasStopped: boolean) => {
    // The conversation may have been deleted, also while it was at work.
    const place = sessionId && find() ? { sessionId, text: result.output } : undefined
    if (place) {
      const message = { id: nanoid(), role: 'user' as const, source: 'job' as const }
      const content = describeResult(job.name, result)
      useChatStore.getState().addMessage(place.sessionId, { ...message, content, createdAt: Date.now() })
    }
    // A notice tells of a result in a conversation that is not on the screen, and in one whose run was stopped: whoever
    // stops it may do so to delete it, with the result.
    const isRead = place && isOnScreen(place.sessionId) && !wasStopped && !result.notice
    const isTold = !isRead && showWay(job, result, wasStopped ? undefined : place)
    void noteResult({ jobId: job.jobId, runId: result.run.id, what: isTold ? 'shown' : 'arrived' })
  }
  // Between an answer and the results of its tool calls, the message would tear the two apart.
  if (sessionId) whenSessionRests(sessionId, add)
  else add(false)
}

const isOnScreen = (sessionId: string) =>
  showsConversation(useUIStore.getState()) && useChatStore.getState().activeSessionId === sessionId

/**
 * Models read this text as it stands, with whatever the agent has quoted from elsewhere; for people, `JobResult` shows it.
 */
function describeResult(name: string, { run, output }: Result): string {
  const { status, toolCallCount: count, error } = run
  const state = texts.t(`status.${status}`, { ns: 'jobs' })
  const heading = texts.t('run.heading', { ns: 'jobs', name: withoutOwnTags(name), state, count })
  const failure =
    status === 'error' && error ? `**${texts.t('run.failed', { ns: 'jobs' })}** ${error}` : error
  const told = tellResult({ error: failure }, output)
  return `<system-reminder>\n${heading}\n</system-reminder>\n\n${withoutOwnTags(told)}`
}
