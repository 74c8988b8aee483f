/** The folders of the bots and their chats. All of them are undefined until the host has said where its own folder is. */
import { CHATS, pathOfBot, pathOfChat } from '#shared/bot-chats.ts'
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isInside, namesBelow } from '../tools/tool-paths.ts'

const find = (path: string[]): string | undefined => {
  const folder = ipcClient.getDataDir()
  return folder && joinFsPath(folder, ...path)
}

/** Holds what the bot's owner has put there for all of its chats. */
export const getBotFolder = (botId: string) => find(pathOfBot(botId))
/** Where the agent of the chat works. */
export const getChatFolder = (botId: string, chatId: string) => find(pathOfChat(botId, chatId))

/** Finds the folder of a chat from that in which the owner's agent works. */
export const findChatBeside = (folder: string | undefined): string | undefined =>
  isOfBots(folder) ? folder?.replace(/\.owner$/, '') : undefined

/** Whether the folder is one of the bots', so that people of a chat may have had something written there. */
export const isOfBots = (folder: string | undefined): boolean =>
  folder !== undefined && isInside(folder, find(pathOfBot('')))

/**
 * Whether the file lies in the folder of a chat, whose people had it written. The folder of the owner's agent is beside
 * that.
 */
export function isByChat(path: string): boolean {
  const [, chats, folder] = namesBelow(path, find(pathOfBot('')))
  return isOfBots(path) && chats === CHATS.toUpperCase() && folder?.endsWith('.OWNER') === false
}

/**
 * Finds the folder whose `AGENTS.md` instructs those who work in the given one. For the folder of a chat, this is the bot's.
 */
export function findInstructingFolder(folder: string): string {
  if (!isOfBots(folder)) return folder
  const [, botFolder = folder] =
    RegExp(`^(.*[\\\\/]plugins[\\\\/][^\\\\/]+)[\\\\/]${CHATS}(?:[\\\\/]|$)`, 'is').exec(folder) ?? []
  return botFolder
}
