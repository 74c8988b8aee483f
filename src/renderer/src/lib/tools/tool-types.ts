/** What every tool is: what a model is offered, and what runs when it is called. */
import type { ChannelClient } from '#shared/channel/client.ts'
import type { ToolResultContent } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import type { CallingRun } from '../agent/types.ts'

export interface ToolHandler {
  definition: ToolDefinition
  /** Takes the input as the model gave it and checks it itself. A thrown error reaches the model as `error`. */
  execute(input: Record<string, unknown>, context: ToolContext): Promise<ToolResultContent>
  /** Without it the tool never needs approval. */
  requiresApproval?(input: Record<string, unknown>, context: ToolContext): boolean
}

/** What a call knows of its run. */
export interface ToolContext {
  sessionId?: string | undefined
  /** Relative paths begin here, and writing beyond it is asked about. */
  workingFolder?: string | undefined
  /** File and shell tools then act on that host. */
  sshConnectionId?: string | undefined
  signal: AbortSignal
  ipc: ChannelClient
  /** The tool_use block being run. */
  currentToolUseId?: string | undefined
  /** What the run that makes the call may do. Whoever works on its behalf may do no more. */
  caller?: CallingRun | undefined
  /** The teammate that makes the call; without one it is the session's own agent. */
  teammate?: { id: string; name: string } | undefined
  /** The sub-agent that makes the call, by the call that started it. */
  subAgent?: string | undefined

  /** The bot and the chat that the run answers. */
  pluginId?: string | undefined
  pluginChatId?: string | undefined
  pluginChatType?: 'p2p' | 'group' | undefined
  pluginSenderId?: string | undefined
  pluginSenderName?: string | undefined
  /** Only runs that answer a bot chat have them: an outsider speaks, and what he may reach is limited. */
  pluginPermissions?: PluginPermissions | undefined
  pluginHomedir?: string | undefined

  /** The agent definition that a scheduled job runs. */
  callerAgent?: string | undefined
  /** Shared by the calls of one scheduled run, which delivers once. */
  sharedState?: { deliveryUsed: boolean } | undefined
}

export interface PluginPermissions {
  allowReadHome: boolean
  readablePathPrefixes: string[]
  allowWriteOutside: boolean
  allowShell: boolean
}
