import { blocksOf } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { toolRegistry } from '../agent/tool-registry.ts'

/**
 * Whether strangers' words stand in a conversation by now: it is a bot's, a copy of one, or its agent has read a chat. What an
 * agent does there may be what they want.
 */
export function holdsChat(sessionId = ''): boolean {
  const { pluginId, messages = [] } = findSession(useChatStore.getState(), sessionId) ?? {}
  const isCopied = messages.some(({ source }) => source === 'bot')
  const calls = messages.flatMap(blocksOf).filter((block) => block.type === 'tool_use')
  return pluginId !== undefined || isCopied || calls.some(({ name }) => toolRegistry.get(name)?.readsChat)
}
