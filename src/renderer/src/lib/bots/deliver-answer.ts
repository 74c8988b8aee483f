/** Brings an answer to its chat. Until it is there, and if it never gets there, the conversation says so. */
import { errorMessage } from '#shared/error-message.ts'
import { forgetOldest } from '#shared/forget-oldest.ts'
import type { PluginSent } from '#shared/services/bots.ts'
import { blocksOf } from '../../base/api/messages.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { findPlugin, usePluginStore } from '../../stores/bot-store.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { hasActiveSessionRun } from '../agent/runs.ts'
import type { Reply } from './reply.ts'

/** After this time, the conversation shows that the answer has not reached its chat yet. Most arrive sooner. */
const NOTED_AFTER_MS = 1500

export async function deliverAnswer(
  reply: Reply,
  text: string,
  answer: { sessionId: string; id: string | undefined },
): Promise<void> {
  const { sessionId, id = '' } = answer
  const note = () => useChatStore.getState().addFailure(sessionId, id, '', 'undelivered')
  const timer = setTimeout(note, statusOf(reply.pluginId) === 'running' ? NOTED_AFTER_MS : 0)
  try {
    const sent = await reply.finish(text, id)
    clearTimeout(timer)
    noteTaken(sessionId, id)
    if (sent) noteSent(sent, { sessionId, id })
  } catch (error) {
    clearTimeout(timer)
    console.error('[PluginAutoReply] An answer could not be delivered:', error)
    noteTaken(sessionId, id, errorMessage(error))
  }
}

/**
 * Notes in the conversation that an answer has arrived or, with a reason, that it never will. The answer may be from before
 * the application was started.
 */
export function noteTaken(sessionId: string, id: string, reason = losses.get(id)): void {
  const { addFailure, getSessionMessages, updateMessage } = useChatStore.getState()
  const message = getSessionMessages(sessionId).findLast((other) => other.id === id)
  const blocks = message ? blocksOf(message) : []
  const content = blocks.filter((block) => !(block.type === 'failure' && block.reason === 'undelivered'))
  if (content.length < blocks.length) updateMessage(sessionId, id, { content })
  if (reason === undefined) return
  addFailure(sessionId, id, describe(reason, sessionId), 'undelivered')
  if (!hasActiveSessionRun(sessionId)) useAgentStore.getState().setSessionStatus(sessionId, 'failed')
}

/**
 * `places` tells where a sent message stands in its conversation, `reasons` why it was not delivered, both by the platform's
 * id of the message. Either may come first.
 */
const places = new Map<string, { sessionId: string; id: string }>()
const reasons = new Map<string, string>()
/**
 * Why messages were lost, by their ids in the conversations. `noteTaken` needs it where the host reports only after the loss
 * that the platform had taken the message.
 */
const losses = new Map<string, string>()
/** Platforms tell of a lost message within seconds, so these few are enough. */
const MOST_KNOWN = 500

export const noteSent = ({ messageId }: PluginSent, place: { sessionId: string; id: string }) =>
  match(places, messageId, place)

/** Called when a platform has taken a message, but has not delivered it. */
export const noteLost = ({ messageId, reason }: { messageId: string; reason: string }) =>
  match(reasons, messageId, reason)

function match<Value>(known: Map<string, Value>, messageId: string, value: Value): void {
  if (!messageId) return
  known.set(messageId, value)
  forgetOldest(known, MOST_KNOWN)
  const [place, reason] = [places.get(messageId), reasons.get(messageId)]
  if (!place || reason === undefined) return
  losses.set(place.id, reason)
  noteTaken(place.sessionId, place.id)
}

const statusOf = (pluginId = '') => usePluginStore.getState().pluginStatuses[pluginId]?.status

function describe(reason: string, sessionId: string): string {
  const id = findSession(useChatStore.getState(), sessionId)?.pluginId
  const name = findPlugin(id)?.name
  return statusOf(id) === 'stopped' && name ? texts.t('bots.stopped', { ns: 'chat', name }) : reason
}
