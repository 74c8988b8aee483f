/** As whom the runs of a bot's chat make their calls, and so do its jobs. */
import { pathOfBot } from '#shared/bot-chats.ts'
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { DEFAULT_PLUGIN_PERMISSIONS, usePluginStore } from '../../stores/bot-store.ts'
import type { Session } from '../../stores/chat/session.ts'
import { getHome } from '../agent/prompt/agent-system.ts'
import type { CallerContext } from '../tools/tool-types.ts'
import { getPluginChatId } from './describe-chat.ts'

export const findPlugin = (id: string | undefined) =>
  usePluginStore.getState().plugins.find((plugin) => plugin.id === id)

/** Where all of its chats work, wherever its owner works in their conversations. */
export function getBotFolder(id: string): string | undefined {
  const folder = ipcClient.getDataDir()
  return folder && joinFsPath(folder, ...pathOfBot(id))
}

/** Always on this machine. Of a bot that is gone nothing is allowed any more. */
export function callerOf(session: Session): CallerContext {
  const { pluginId = '', title, pluginSenderId, writesMemory } = session
  return {
    workingFolder: getBotFolder(pluginId),
    sshConnectionId: undefined,
    bot: {
      id: pluginId,
      name: findPlugin(pluginId)?.name ?? pluginId,
      chatId: getPluginChatId(session),
      chatName: title,
      senderId: pluginSenderId,
      home: getHome({}),
      get permissions() {
        return { ...DEFAULT_PLUGIN_PERMISSIONS, ...findPlugin(pluginId)?.permissions }
      },
      get writesMemory() {
        return writesMemory && !findPlugin(pluginId)?.hasChatFiles
      },
    },
  }
}
