import { blocksOf } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { toolRegistry } from '../agent/tool-registry.ts'

/**
 * Whether strangers' words stand in a conversation by now: it is a bot's, a copy of one, or its agent has read a chat. What an
 * agent does there may be what they want.
 */
export function holdsChat(sessionId = ''): boolean {
  const session = findSession(useChatStore.getState(), sessionId)
  if (!session) return false
  const { pluginId, messages } = session
  const isCopied = messages.some(({ source }) => source === 'bot')
  // Earlier versions have not noted in the session what was read, so its calls tell it. A call that has failed brought no
  // words.
  const blocks = messages.flatMap(blocksOf)
  const hasFailed = (id: string) =>
    blocks.some((block) => block.type === 'tool_result' && block.toolUseId === id && block.isError)
  const calls = blocks.filter((block) => block.type === 'tool_use')
  const reading = calls.filter(({ name }) => toolRegistry.get(name)?.readsChat)
  const hasRead = session.holdsChat || reading.some(({ id }) => !hasFailed(id))
  return pluginId !== undefined || isCopied || hasRead
}
