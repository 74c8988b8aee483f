/** Which of the bots' tools a run is offered: those of the bots that have to do with it, as far as they are switched on. */
import type { PluginInstance } from '#shared/services/bots.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { answersChat, type Session } from '../../stores/chat/session.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { callerOf, findPlugin } from './caller.ts'
import { mayCall } from './may-call.ts'

export function selectBotTools(tools: ToolDefinition[], session?: Session): ToolDefinition[] {
  const own = findPlugin(session?.pluginId)
  const active = usePluginStore.getState().getActivePlugins()
  const isOpen = (name: string, bot: PluginInstance) =>
    !session || !answersChat(session) || mayCall({ name, input: { plugin_id: bot.id } }, callerOf(session))
  const isOffered = (name: string) => {
    if (!toolRegistry.get(name)?.ofBots) return true
    if (own && isSwitchedOn(own, name)) return true
    return active.some((bot) => isSwitchedOn(bot, name) && isOpen(name, bot))
  }
  return tools.filter(({ name }) => isOffered(name))
}

const isSwitchedOn = ({ type, tools }: PluginInstance, name: string): boolean =>
  tools?.[name] !== false && (usePluginStore.getState().getDescriptor(type)?.tools.includes(name) ?? false)

export const isForChatRun = (name: string, session: Session): boolean =>
  mayCall({ name, input: {} }, callerOf(session))

/** A chat does not even hear of what its people may never have called. */
export function selectForChat(tools: ToolDefinition[], session: Session): ToolDefinition[] {
  const { bot } = callerOf(session)
  return selectBotTools(tools, session).flatMap((tool) => {
    const { describeForChat } = toolRegistry.get(tool.name) ?? {}
    if (!describeForChat) return isForChatRun(tool.name, session) ? tool : []
    const description = describeForChat(bot)
    return description === undefined ? [] : { ...tool, description }
  })
}
