import { blocksOf } from '../../base/api/messages.ts'
import type { Session } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { toolRegistry } from '../agent/tool-registry.ts'

/**
 * Whether strangers' words stand in a conversation by now: it is a bot's, a copy of one, or its agent has read a chat. What an
 * agent does there may be what they want.
 */
export function holdsChat(session: Session): boolean {
  const { pluginId, messages } = findSession(useChatStore.getState(), session.id) ?? session
  const isCopied = messages.some(({ source }) => source === 'bot')
  const calls = messages.flatMap(blocksOf).filter((block) => block.type === 'tool_use')
  return pluginId !== undefined || isCopied || calls.some(({ name }) => toolRegistry.get(name)?.readsChat)
}
