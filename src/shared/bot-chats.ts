/** Where host and page find what belongs to a bot's chat. */

/** The `externalChatId` of its conversation. */
export const keyOfChat = (botId: string, chatId: string) => `plugin:${botId}:chat:${chatId}`

/** The platform's own id of the chat. */
export const chatOfKey = (botId: string, key: string) => key.replace(keyOfChat(botId, ''), '')

/** From the application's own folder on. */
export const pathOfBot = (botId: string) => ['plugins', botId]
