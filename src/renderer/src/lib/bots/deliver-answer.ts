/** Brings an answer to its chat. Until it is there, and if it never gets there, the conversation says so. */
import { errorMessage } from '#shared/error-message.ts'
import { blocksOf } from '../../base/api/messages.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { hasActiveSessionRun } from '../agent/runs.ts'
import { findPlugin } from './caller.ts'
import type { Reply } from './reply.ts'

/** Most are there sooner. What is noted stands there also after a reload or a crash, when nobody sends it any more. */
const NOTED_AFTER_MS = 1500

export async function deliverAnswer(
  reply: Reply,
  text: string,
  answer: { sessionId: string; id: string | undefined },
): Promise<void> {
  const { sessionId, id = '' } = answer
  const undelivered = texts.t('bots.undelivered', { ns: 'chat' })
  const { addFailure, getSessionMessages, updateMessage } = useChatStore.getState()
  const note = () => addFailure(sessionId, id, undelivered)
  const timer = setTimeout(note, statusOf(reply) === 'running' ? NOTED_AFTER_MS : 0)
  const takeBack = () => {
    clearTimeout(timer)
    const message = getSessionMessages(sessionId).findLast((other) => other.id === id)
    const blocks = message ? blocksOf(message) : []
    const content = blocks.filter((block) => !(block.type === 'failure' && block.text === undelivered))
    if (content.length < blocks.length) updateMessage(sessionId, id, { content })
  }
  try {
    await reply.finish(text)
    takeBack()
  } catch (error) {
    console.error('[PluginAutoReply] An answer could not be delivered:', error)
    takeBack()
    addFailure(sessionId, id, `${undelivered} (${describe(error, reply)})`)
    if (!hasActiveSessionRun(sessionId)) useAgentStore.getState().setSessionStatus(sessionId, 'failed')
  }
}

const statusOf = ({ pluginId }: Reply) => usePluginStore.getState().pluginStatuses[pluginId]?.status

function describe(error: unknown, reply: Reply): string {
  const name = findPlugin(reply.pluginId)?.name
  return statusOf(reply) === 'stopped' && name
    ? texts.t('bots.stopped', { ns: 'chat', name })
    : errorMessage(error)
}
