/** Names of chats, since ids tell nobody whom a message goes to. */
import { chatOfKey, keyOfChat } from '#shared/bot-chats.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** A chat that the bot has never answered has no name here. */
export function nameChat(botId: unknown, chatId: unknown): string {
  const key = keyOfChat(String(botId), String(chatId))
  const { sessions } = useChatStore.getState()
  return sessions.find(({ externalChatId }) => externalChatId === key)?.title ?? String(chatId)
}

/** The chat of the conversation on screen, which its owner's agent means when it names none. */
export function findCurrentChat(botId: unknown): string | undefined {
  const { pluginId, externalChatId = '' } = useChatStore.getState().getActiveSession() ?? {}
  return pluginId !== undefined && pluginId === botId ? chatOfKey(pluginId, externalChatId) : undefined
}
