/**
 * The rules that a run follows beyond its system prompt: the user's own instructions, then what lies outside of the
 * application and is open to the run. The features behind those connections report them here.
 */
import type { ToolDefinition } from '../../../base/api/provider.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { type ConnectedPlugin, describeOtherBots, describePlugins } from '../../bots/describe-bots.ts'
import { describePluginChat } from '../../bots/describe-chat.ts'
import { BY_OWNER } from '../../bots/describe-visitors.ts'
import type { Work } from '../side.ts'
import { type ConnectedMcpServer, describeMcpServers } from './user-rules/mcp-servers.ts'

export interface AgentConnections {
  /** The bots whose tools every run is offered. */
  plugins: ConnectedPlugin[]
  /** The bot whose chat the session answers, active or not. */
  sessionPlugin: ConnectedPlugin | undefined
  mcpServers: ConnectedMcpServer[]
  /** Stands before all other rules when the run answers a bot's chat, whose people may be anybody. */
  securityRules: string
}

type ConnectionSource = (work: Work) => Partial<AgentConnections>

const sources = new Set<ConnectionSource>()

/** Adds a source of connections, which is asked before each run. */
export function registerConnections(source: ConnectionSource): void {
  sources.add(source)
}

/** Names only those MCP servers whose tools the run is offered. */
export function composeUserRules(work: Work, tools?: ToolDefinition[]): string | undefined {
  const connections: Partial<AgentConnections> = {}
  for (const source of sources) Object.assign(connections, source(work))
  const { pluginId, externalChatId } = work.session
  const { plugins = [], sessionPlugin, mcpServers = [], securityRules } = connections
  const isOffered = ({ toolNames }: ConnectedMcpServer) =>
    toolNames.every((name) => tools?.some((tool) => tool.name === name) ?? true)
  const servers = mcpServers.filter(isOffered)
  const sections = [
    // An agent that answers a chat can only send messages with the other bots, and is told no more about them.
    plugins.length ? (securityRules ? describeOtherBots : describePlugins)(plugins) : '',
    servers.length ? describeMcpServers(servers) : '',
    pluginId && externalChatId ? describePluginChat(work, sessionPlugin) : '',
  ]
  const texts = sections.filter(Boolean).map((section) => `\n${section}`)
  const own = useSettingsStore.getState().systemPrompt
  const instructions = [securityRules, own && securityRules && BY_OWNER, own].filter(Boolean).join('\n\n')
  return [instructions, ...texts].filter(Boolean).join('\n') || undefined
}
