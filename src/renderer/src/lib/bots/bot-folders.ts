/** The folders of the bots and their chats. All of them are undefined until the host has said where its own folder is. */
import { CHATS, pathOfBot, pathOfChat } from '#shared/bot-chats.ts'
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isInside, namesBelow } from '../tools/tool-paths.ts'

const find = (path: string[]): string | undefined => {
  const folder = ipcClient.getDataDir()
  return folder && joinFsPath(folder, ...path)
}

/** With what its owner has put there for all of its chats. */
export const getBotFolder = (botId: string) => find(pathOfBot(botId))
/** Where the agent of the chat works. */
export const getChatFolder = (botId: string, chatId: string) => find(pathOfChat(botId, chatId))

/** The folder of the chat, by that in which the agent of the bot's owner works. */
export const findChatBeside = (folder: string | undefined): string | undefined =>
  isOfBots(folder) ? folder?.replace(/\.owner$/, '') : undefined

/** Whether people of a chat may have had something written there. */
export const isOfBots = (folder: string | undefined): boolean =>
  folder !== undefined && isInside(folder, find(pathOfBot('')))

/** Whether it lies in the folder of a chat, whose people had it written. That of the owner's own agent is beside it. */
export function isByChat(path: string): boolean {
  const [, chats, folder] = namesBelow(path, find(pathOfBot('')))
  return isOfBots(path) && chats === CHATS.toUpperCase() && folder?.endsWith('.OWNER') === false
}

/** Whose `AGENTS.md` instructs those who work in a folder: in that of a chat, the one that the bot's owner has made. */
export function findInstructingFolder(folder: string): string {
  if (!isOfBots(folder)) return folder
  const [, botFolder = folder] =
    RegExp(`^(.*[\\\\/]plugins[\\\\/][^\\\\/]+)[\\\\/]${CHATS}(?:[\\\\/]|$)`, 'is').exec(folder) ?? []
  return botFolder
}
