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
  // Earlier versions have noted it nowhere else.
  const calls = messages.flatMap(blocksOf).filter((block) => block.type === 'tool_use')
  const hasRead = session.holdsChat || calls.some(({ name }) => toolRegistry.get(name)?.readsChat)
  return pluginId !== undefined || isCopied || hasRead
}
