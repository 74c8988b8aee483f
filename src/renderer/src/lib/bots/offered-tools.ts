/**
 * Which tools a run or a job is offered: those of the bots that have to do with it, as far as they are switched on, and for a
 * chat no others than its people may have called.
 */
import type { PluginInstance } from '#shared/services/bots.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { findPlugin, usePluginStore } from '../../stores/bot-store.ts'
import { answersChat, type Work } from '../agent/side.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { callerOf } from './caller.ts'
import { mayCall } from './may-call.ts'

export function selectBotTools(tools: ToolDefinition[], work?: Work): ToolDefinition[] {
  const own = findPlugin(work?.session.pluginId)
  const active = usePluginStore.getState().getActivePlugins()
  const caller = work && answersChat(work) ? callerOf(work) : undefined
  const isOpen = (name: string, input = {}) => !caller || mayCall({ name, input }, caller)
  const isOffered = (name: string) =>
    !toolRegistry.get(name)?.ofBots ||
    (own && isSwitchedOn(own, name)) ||
    active.some((bot) => isSwitchedOn(bot, name) && isOpen(name, { plugin_id: bot.id }))
  return tools.flatMap((tool) => {
    if (!isOffered(tool.name) || !isOpen(tool.name)) return []
    const { describeForChat } = toolRegistry.get(tool.name) ?? {}
    if (!caller || !describeForChat) return tool
    const description = describeForChat(caller.bot)
    return description === undefined ? [] : { ...tool, description }
  })
}

const isSwitchedOn = ({ type, tools }: PluginInstance, name: string): boolean =>
  tools?.[name] !== false && (usePluginStore.getState().getDescriptor(type)?.tools.includes(name) ?? false)
