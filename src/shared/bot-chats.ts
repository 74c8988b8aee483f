/** Where host and page find what belongs to a bot's chat. */

/** The `externalChatId` of its conversation. */
export const keyOfChat = (botId: string, chatId: string) => `plugin:${botId}:chat:${chatId}`

/** The platform's own id of the chat. */
export const chatOfKey = (botId: string, key: string) => key.replace(keyOfChat(botId, ''), '')

/** In the folder of its bot, which is its owner's, each chat has one of its own. */
export const CHATS = 'chats'

/** From the application's own folder on. */
export const pathOfBot = (botId: string) => ['plugins', botId]
export const pathOfChat = (botId: string, chatId: string) => [...pathOfBot(botId), CHATS, nameFolder(chatId)]
/** Where the owner's own agent works in its conversation. No chat reads beside its own folder, and none is called so. */
export const pathOfOwner = (botId: string, chatId: string) => [
  ...pathOfBot(botId),
  CHATS,
  `${nameFolder(chatId)}.owner`,
]

/** Platforms choose the ids: no disk may take two for the same, or one for a path or a device. */
const nameFolder = (chatId: string) =>
  chatId.replace(/[^\w-]|^(?=(con|prn|aux|nul|com\d|lpt\d)$)/gi, (sign) =>
    sign ? `=${sign.charCodeAt(0).toString(16)}=` : '=',
  )
