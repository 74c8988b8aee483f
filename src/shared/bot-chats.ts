/** Where host and page find what belongs to a bot's chat. */

/** The `externalChatId` of the chat's conversation. */
export const keyOfChat = (botId: string, chatId: string) => `plugin:${botId}:chat:${chatId}`

/** The platform's own id of the chat. */
export const chatOfKey = (botId: string, key: string) => key.replace(keyOfChat(botId, ''), '')

/** The folder within a bot's folder that holds one for each of its chats. The rest of the bot's folder is its owner's. */
export const CHATS = 'chats'

/** These paths start from the application's own folder, and come as their parts. */
export const pathOfBot = (botId: string) => ['plugins', botId]
export const pathOfChat = (botId: string, chatId: string) => [...pathOfBot(botId), CHATS, nameFolder(chatId)]
/**
 * Where the owner's agent works in the conversation of a chat. Of all folders in `CHATS`, the chat's own agent reads only
 * that of its chat, and `nameFolder` never gives a name with a dot.
 */
export const pathOfOwner = (botId: string, chatId: string) => [
  ...pathOfBot(botId),
  CHATS,
  `${nameFolder(chatId)}.owner`,
]

/** Platforms choose the ids of chats: two of them must not share a folder, and none may be taken for a path or a device. */
const nameFolder = (chatId: string) =>
  chatId.replace(/[^\w-]|^(?=(con|prn|aux|nul|com\d|lpt\d)$)/gi, (sign) =>
    sign ? `=${sign.charCodeAt(0).toString(16)}=` : '=',
  )
