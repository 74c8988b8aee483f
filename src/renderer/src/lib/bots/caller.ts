/** Describes the caller for tools that are called for a bot's chat, by its runs and its jobs. */
import { DEFAULT_PLUGIN_PERMISSIONS, findPlugin, nameBot } from '../../stores/bot-store.ts'
import type { Session } from '../../stores/chat/session.ts'
import { getHome } from '../agent/prompt/agent-system.ts'
import type { ChatQuestion, Work } from '../agent/side.ts'
import type { CallerContext } from '../tools/tool-types.ts'
import { findChatBeside, getBotFolder, getChatFolder } from './bot-folders.ts'
import { getPluginChatId } from './describe-chat.ts'

/** Where the agent of a chat works. A copy of its conversation belongs to no bot, but has the folder of the owner's agent. */
export const findChatFolder = (session: Session): string | undefined =>
  session.pluginId === undefined
    ? findChatBeside(session.workingFolder)
    : getChatFolder(session.pluginId, getPluginChatId(session))

const findWorkingFolder = ({ session, asked }: Work): string | undefined =>
  asked?.writesMemory ? getBotFolder(session.pluginId ?? '') : findChatFolder(session)

/** Whatever the owner of the bot has chosen for himself in the window, the chat is answered with tools, on this machine. */
export function workInChat(session: Session, asked?: ChatQuestion): Work {
  const workingFolder = findWorkingFolder({ session, side: 'chat', asked })
  const own = { ...session, mode: 'tavrin' as const, workingFolder, sshConnectionId: undefined }
  return { session: own, side: 'chat', asked }
}

/** Describes who calls tools for a bot's chat, always on this machine. Once the bot is gone, nothing is allowed any more. */
export function callerOf(work: Work): CallerContext {
  const { session, asked } = work
  const { pluginId = '' } = session
  return {
    workingFolder: findWorkingFolder(work),
    sshConnectionId: undefined,
    bot: {
      id: pluginId,
      name: nameBot(pluginId),
      folder: getBotFolder(pluginId),
      chatId: getPluginChatId(session),
      senderId: asked?.senderId,
      home: getHome({}),
      get permissions() {
        return { ...DEFAULT_PLUGIN_PERMISSIONS, ...findPlugin(pluginId)?.permissions }
      },
      writesMemory: asked?.writesMemory,
    },
  }
}
