/** Which of the bots' tools a run is offered: those of the bots that have to do with it, as far as they are switched on. */
import type { PluginInstance } from '#shared/services/bots.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { answersChat, type Session } from '../../stores/chat/session.ts'
import { isPluginTool } from '../tools/bots/tools.ts'
import { fitSkillsTo } from '../tools/skill-tool.ts'
import { callerOf, findPlugin } from './caller.ts'
import { mayCall } from './may-call.ts'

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

export const isForChatRun = (name: string, session: Session): boolean =>
  mayCall({ name, input: {} }, callerOf(session))

/** A chat does not even hear of what its people may never have called. */
export function selectForChat(tools: ToolDefinition[], session: Session): ToolDefinition[] {
  return selectBotTools(tools, session).flatMap((tool) => {
    if (tool.name === 'Skill') return fitSkillsTo(callerOf(session).bot, tool) ?? []
    return isForChatRun(tool.name, session) ? tool : []
  })
}
