/** Which of the bots' tools a run is offered: those of the bots that have to do with it, as far as they are switched on. */
import type { PluginInstance } from '#shared/services/bots.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { answersChat, type Session } from '../../stores/chat/session.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { isPluginTool } from '../tools/bots/tools.ts'
import { callerOf, findPlugin } from './caller.ts'

export function selectBotTools(tools: ToolDefinition[], session?: Session): ToolDefinition[] {
  const own = findPlugin(session?.pluginId)
  const active = usePluginStore.getState().getActivePlugins()
  const isOffered = (name: string) => {
    if (!isPluginTool(name)) return true
    if (own && isSwitchedOn(own, name)) return true
    // From a chat, other bots can only be made to speak.
    return (
      (!session || !answersChat(session) || name === 'PluginSendMessage') &&
      active.some((bot) => isSwitchedOn(bot, name))
    )
  }
  return tools.filter(({ name }) => isOffered(name))
}

const isSwitchedOn = ({ type, tools }: PluginInstance, name: string): boolean =>
  tools?.[name] !== false && (usePluginStore.getState().getDescriptor(type)?.tools.includes(name) ?? false)

/** Of the MCP servers, a chat does not even hear what there is, unless it may use them. */
export function isForChatRun(name: string, session: Session): boolean {
  const isOfServer = name.startsWith('mcp__')
  return (
    toolRegistry.get(name)?.forStrangers !== 'never' &&
    (!isOfServer || callerOf(session).bot.permissions.allowShell)
  )
}
