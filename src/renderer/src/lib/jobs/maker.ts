/**
 * A job may do no more than whoever made it, and neither may those who help it. Each job is made in a conversation, whose
 * rights the steps of the runs know: what they grant to a bot's chat, they grant to its jobs.
 */
import { keyOfChat } from '#shared/bot-chats.ts'
import type { PluginChat } from '#shared/services/bots.ts'
import type { CronFiredEvent } from '#shared/services/jobs.ts'
import { texts } from '../../locales/texts.ts'
import { findPlugin, usePluginStore } from '../../stores/bot-store.ts'
import { newSession } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { joinSteps, type RunStep } from '../agent/run-steps.ts'
import { answersChat, type Work } from '../agent/side.ts'
import type { ToolContext } from '../tools/tool-types.ts'

/** The conversation in which the job was made. Where it is gone, a chat's job still belongs to the chat. */
export async function findMaker(job: CronFiredEvent): Promise<Work | undefined> {
  const { sessionId, pluginId = '', pluginChatId = '' } = job
  const find = () => findSession(useChatStore.getState(), sessionId ?? null)
  // Right after the start only the latest conversations are known.
  if (sessionId && !find()) await useChatStore.getState().loadSessionRow(sessionId)
  const session = find()
  if (job.madeBy !== 'chat') return session && { side: 'desk', session }
  const ofChat = () => newSession('tavrin', { pluginId, externalChatId: keyOfChat(pluginId, pluginChatId) })
  return { side: 'chat', session: session ?? ofChat() }
}

/** The chat that gets the result. */
export const channelOf = ({ pluginId, pluginChatId }: CronFiredEvent): PluginChat | undefined =>
  pluginId && pluginChatId ? { pluginId, chatId: pluginChatId } : undefined

/**
 * Whether a chat's job does nothing because its bot is switched off or stopped: nobody expects anything of it, and nobody
 * has to be told. A job that has only one run, or was begun by hand, does not rest. Its result would be missed, so the owner
 * hears of it in place of the chat.
 */
export async function isResting(job: CronFiredEvent): Promise<boolean> {
  const { providers, readPlugins } = usePluginStore.getState()
  // Right after the start, the bots may not be loaded yet. Their rights are needed whether the job rests or not.
  if (!providers.length) await readPlugins()
  if (job.isAwaited) return false
  const maker = await findMaker(job)
  if (!maker || !answersChat(maker)) return false
  const { pluginId = '' } = maker.session
  // A bot that has no state yet is about to be started with the application.
  const { status } = usePluginStore.getState().pluginStatuses[pluginId] ?? {}
  return findPlugin(pluginId)?.enabled === false || status === 'stopped' || status === 'error'
}

interface Rights {
  limits: ReturnType<NonNullable<RunStep['limit']>>
  context: Partial<ToolContext>
}

/** Fails when the job was made in the chat of a bot that is switched off, or of which nobody knows what it may do. */
export function findRights(maker: Work | undefined): Rights {
  if (!maker || !answersChat(maker)) return { limits: {}, context: {} }
  const bot = findPlugin(maker.session.pluginId)
  if (!bot) throw new Error(texts.t('run.unknownRights', { ns: 'jobs' }))
  if (!bot.enabled) throw new Error(texts.t('run.botIsOff', { ns: 'jobs', name: bot.name }))
  return {
    limits: joinSteps(({ limit }) => limit?.(maker)),
    context: joinSteps(({ addContext }) => addContext?.(maker)),
  }
}
