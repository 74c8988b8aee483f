/**
 * A job may do no more than whoever made it, and neither may those who help it. That was somebody in a conversation, which
 * the steps of the runs know: what they grant to a bot's chat, they grant to its jobs.
 */
import { keyOfChat } from '#shared/bot-chats.ts'
import type { PluginChat } from '#shared/services/bots.ts'
import type { CronFiredEvent } from '#shared/services/jobs.ts'
import { texts } from '../../locales/texts.ts'
import { newSession, type Session } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { type AgentRun, answerBySteps, joinSteps } from '../agent/run-steps.ts'
import type { ApproveToolCall } from '../agent/types.ts'
import { findPlugin } from '../bots/caller.ts'
import type { ToolContext } from '../tools/tool-types.ts'

type Limits = ReturnType<typeof askLimits>

export interface Rights {
  limits: Limits
  context: Partial<ToolContext>
  approve: ApproveToolCall
}

/** The conversation in which the job was made. Where it is gone, a bot's job still belongs to the bot. */
export async function findMaker({
  sessionId,
  pluginId,
  pluginChatId,
}: CronFiredEvent): Promise<Session | undefined> {
  const find = () => findSession(useChatStore.getState(), sessionId ?? null)
  // Right after the start only the latest conversations are known.
  if (sessionId && !find()) await useChatStore.getState().loadSessionRow(sessionId)
  const session = find()
  if (session || !pluginId) return session
  return { ...newSession('tavrin', {}), pluginId, externalChatId: keyOfChat(pluginId, pluginChatId ?? '') }
}

/** The chat that gets the result. */
export const channelOf = ({ pluginId, pluginChatId }: CronFiredEvent): PluginChat | undefined =>
  pluginId && pluginChatId ? { pluginId, chatId: pluginChatId } : undefined

/** Fails when the maker is a bot that its owner has switched off, or of which nobody knows what it may do. */
export function findRights(maker: Session | undefined, signal: AbortSignal): Rights {
  const ofUser: Rights = { limits: {}, context: {}, approve: async () => true }
  if (!maker?.pluginId) return ofUser
  const bot = findPlugin(maker.pluginId)
  if (!bot) throw new Error(texts.t('run.unknownRights', { ns: 'jobs' }))
  if (!bot.enabled) throw new Error(texts.t('run.botIsOff', { ns: 'jobs', name: bot.name }))
  const run: AgentRun = {
    session: maker,
    sessionId: maker.id,
    signal,
    whenEnded: (task) => signal.addEventListener('abort', task),
    addUsage: () => undefined,
  }
  const context = joinSteps(({ addContext }) => addContext?.(run))
  // Nobody is there to be asked.
  return { limits: askLimits(run), context, approve: async (call) => answerBySteps(call, run) ?? false }
}

const askLimits = (run: AgentRun) => joinSteps(({ limit }) => limit?.(run))
