/** Each tool of an active MCP server is a tool of the agents, which the user allows call by call. */
import type { McpServerConfig, McpToolInfo } from '#shared/services/mcp.ts'
import { textsOf } from '../../base/api/messages.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { prefixOf, shortPrefixOf } from '../../stores/mcp/tool-label.ts'
import { type McpState, useMcpStore } from '../../stores/mcp-store.ts'
import { type AgentConnections, registerConnections } from '../agent/prompt/user-rules.ts'
import { answersChat, type Work } from '../agent/side.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { checkLength } from './answer-length.ts'
import { ASK_FOR_LESS, toToolResult } from './mcp-result.ts'
import { toSendableSchema } from './mcp-schema.ts'
import type { ToolHandler } from './tool-types.ts'

/** A start step; answers the function that ends it. */
export function offerMcpTools(): () => void {
  // Names from the last round, kept here because the store may no longer know the servers they
  // came from when they have to be taken out.
  let registered: string[] = []
  const register = (state: McpState) => {
    // The new handlers are built before the registry is touched, so an error while building them
    // leaves the earlier tools in place.
    const handlers = state.activeMcpIds.length ? useMcpStore.getState().getActiveMcps().flatMap(toolsOf) : []
    // Taking out must come before putting in: a name found in both rounds would otherwise be
    // removed right after it was registered.
    for (const name of registered) toolRegistry.unregister(name)
    for (const handler of handlers) toolRegistry.register(handler)
    registered = handlers.map(({ definition }) => definition.name)
  }
  // Fields are compared by identity, and other changes of the store, such as a new status, do not
  // register the tools again. Subscribing comes before the loading below, so that what it brings
  // is noticed.
  const stopRegistering = useMcpStore.subscribe((state, before) => {
    const isChanged = (['servers', 'activeMcpIds', 'serverTools'] as const).some(
      (field) => state[field] !== before[field],
    )
    if (isChanged) register(state)
  })
  const stopListening = ipcClient.on(
    'McpService.serverChanged',
    ({ id }) => void useMcpStore.getState().refreshServerInfo(id),
  )
  registerConnections(describeActiveServers)
  // The servers are loaded at the start, since the host keeps its connections while the page is reloaded.
  const { loadServers, refreshAllServers } = useMcpStore.getState()
  void loadServers()
  void refreshAllServers()
  return () => {
    stopRegistering()
    stopListening()
  }
}

function describeActiveServers(work: Work): Partial<AgentConnections> {
  const { getActiveMcps, serverStatuses } = useMcpStore.getState()
  const mcpServers = getActiveMcps().flatMap((server) => {
    // Uses the same naming as the registration, so the prompt lists the tools under the names by
    // which they can be called.
    const toolNames = toolsOf(server).map(({ definition }) => definition.name)
    if (toolNames.length) return { ...server, toolNames }
    // Missing servers are not named in a bot's chat, where nobody could connect them.
    const isMissing = serverStatuses[server.id] !== 'connected' && !answersChat(work)
    // A server without tools is left out if it is connected, and is marked as missing if it is
    // not.
    return isMissing ? { ...server, toolNames, isMissing } : []
  })
  return { mcpServers }
}

function toolsOf(server: McpServerConfig): ToolHandler[] {
  const tools = useMcpStore.getState().serverTools[server.id] ?? []
  // Covers one server only; tools of different servers are kept apart by their prefixes.
  const names = new Set<string>()
  return tools.map((tool) => {
    const name = nameTool(server.id, tool.name, names)
    names.add(name)
    return toHandler(server, tool, name)
  })
}

/** The services of the models refuse a whole request for one longer name, or for other characters in it. */
const LONGEST_NAME = 64

/**
 * The first tool keeps the plain name and later ones count up: "a.b" and "a b" both become a_b, so
 * the second ends in a_b_2. The result thus depends on the order of the tools.
 */
function nameTool(serverId: string, toolName: string, taken: Set<string>): string {
  const name = toolName.replace(/[^\w-]/g, '_')
  const whole = `${prefixOf(serverId)}${name}`
  const base = whole.length > LONGEST_NAME ? `${shortPrefixOf(serverId)}${name}` : whole
  let free = base.slice(0, LONGEST_NAME)
  // Cutting the base to 60 characters leaves room for an underscore and up to three digits within
  // the 64.
  for (let count = 2; taken.has(free); count++) free = `${base.slice(0, LONGEST_NAME - 4)}_${count}`
  return free
}

function toHandler({ id, name: server }: McpServerConfig, tool: McpToolInfo, name: string): ToolHandler {
  const { schema: inputSchema, restore } = toSendableSchema(tool.inputSchema)
  return {
    definition: { name, description: `[MCP: ${server}] ${tool.description || tool.name}`, inputSchema },
    requiresApproval: () => true,
    async execute(input, { ipc, signal }) {
      // The server knows neither the cleaned tool name nor the renamed properties, so both go back
      // to their originals here.
      const call = { serverId: id, toolName: tool.name, args: restore(input) }
      const answer = await ipc.invoke('McpService.callTool', call, signal)
      // An empty error text still counts as a failure, hence the test against undefined and the
      // fallback message.
      if (answer.error !== undefined) throw new Error(answer.error || 'MCP tool call failed')
      // `Object()` lets a null or missing result be taken apart without throwing.
      const { isError, content } = Object(answer.result)
      if (!isError) return toToolResult(answer.result)
      const texts = textsOf(Array.isArray(content) ? content : []).join('\n')
      // A failure that the tool itself reports is thrown too, as its texts, or as the whole result
      // in JSON if it has none.
      throw new Error(checkLength(texts || JSON.stringify(answer.result), ASK_FOR_LESS))
    },
  }
}
