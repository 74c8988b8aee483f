/** A start step: this window answers what people write to the user's bots, and follows the state of the bots. */
import { errorMessage } from '#shared/error-message.ts'
import type { PluginPermissions } from '#shared/services/bots.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { findPlugin, usePluginStore } from '../../stores/bot-store.ts'
import { type AgentConnections, registerConnections } from '../agent/prompt/user-rules.ts'
import { answersChat, type Work } from '../agent/side.ts'
import { callerOf } from './caller.ts'
import { beginAnew, hearChat, loadConversation, stopChats } from './chats.ts'
import { noteLost, noteTaken } from './deliver-answer.ts'
import type { ConnectedPlugin } from './describe-bots.ts'
import { describeSecurityRules } from './describe-visitors.ts'
import { mayCall } from './may-call.ts'
import { tellConnection } from './tell-owner.ts'

export function answerBotChats(): () => void {
  const { noteStatus } = usePluginStore.getState()
  // What a bot may do has to be known before its first message, and its name before anything is told of it.
  let known = learn()
  const stops = [
    ipcClient.on('PluginHost.pluginEvent', async (state) => {
      await known
      noteStatus(state)
    }),
    ipcClient.on('PluginHost.autoReplyTask', async (task) => {
      await known
      if (!findPlugin(task.pluginId)) known = learn()
      await known
      hearChat(task)
    }),
    ipcClient.on('PluginHost.messageTaken', async ({ sessionId, messageId, reason }) => {
      await loadConversation(sessionId)
      noteTaken(sessionId, messageId, reason)
    }),
    ipcClient.on('PluginHost.messageLost', noteLost),
    ipcClient.on('PluginHost.stopAnswers', async ({ requestId, ...answers }) => {
      await stopChats(answers)
      ipcClient.send('PluginHost.answersStopped', { requestId })
    }),
  ]
  stops.push(
    usePluginStore.subscribe(({ pluginStatuses }, before) => {
      for (const state of Object.values(pluginStatuses)) {
        const { status, problem } = before.pluginStatuses[state.pluginId] ?? {}
        if (state.status !== status || state.problem !== problem) tellConnection(state)
      }
    }),
    usePluginStore.subscribe(({ plugins }, before) => {
      for (const { id, permissions } of plugins) {
        if (hasLess(permissions, before.plugins.find((plugin) => plugin.id === id)?.permissions))
          beginAnew(id)
      }
    }),
  )
  registerConnections(describeBots)
  return () => {
    for (const stop of stops) stop()
  }
}

/** Whether a right was withdrawn. */
function hasLess(now: Partial<PluginPermissions> = {}, before: Partial<PluginPermissions> = {}): boolean {
  const { readablePathPrefixes = [], ...switches } = before
  return (
    readablePathPrefixes.some((path) => !now.readablePathPrefixes?.includes(path)) ||
    Object.entries(switches).some(([name, isOn]) => isOn && !now[name as keyof PluginPermissions])
  )
}

async function learn(): Promise<void> {
  const { readPlugins, loadStatuses } = usePluginStore.getState()
  try {
    await readPlugins()
    await loadStatuses()
  } catch (error) {
    console.error('[PluginStore] Failed to load plugins:', errorMessage(error))
  }
}

function describeBots(work: Work): Partial<AgentConnections> {
  const { session } = work
  const own = findPlugin(session.pluginId)
  const sessionPlugin = own && toConnected(own)
  const active = usePluginStore.getState().getActivePlugins()
  if (!answersChat(work)) {
    // In a bot's own conversation, its instructions stand in the description of the chat.
    const plugins = active
      .map(toConnected)
      .map((plugin) => (plugin.id === own?.id ? { ...plugin, userSystemPrompt: '' } : plugin))
    return { plugins, sessionPlugin }
  }
  const caller = callerOf(work)
  // Of the other bots, a chat's agent learns only that they can send messages.
  const others = active
    .filter(({ id, tools }) => id !== session.pluginId && tools?.PluginSendMessage !== false)
    .map(({ id, name, type }) => ({ id, name, type, toolNames: ['PluginSendMessage'] }))
  return {
    plugins: others,
    sessionPlugin: sessionPlugin && {
      ...sessionPlugin,
      toolNames: sessionPlugin.toolNames.filter((name) => mayCall({ name, input: {} }, caller)),
    },
    securityRules: describeSecurityRules(caller),
  }
}

const toConnected = ({
  id,
  name,
  type,
  userSystemPrompt,
  tools,
}: ReturnType<typeof findPlugin> & object): ConnectedPlugin => {
  const descriptor = usePluginStore.getState().getDescriptor(type)
  return {
    ...{ id, name, type, userSystemPrompt, tools },
    drawsMarkdown: descriptor?.drawsMarkdown,
    toolNames: descriptor?.tools ?? [],
  }
}
