/** Each tool of an active MCP server is a tool of the agents, which the user allows call by call. */
import type { McpServerConfig, McpToolInfo } from '#shared/services/mcp.ts'
import { type ImageBlock, type ToolResultContent, textsOf } from '../../base/api/messages.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { answersChat, type Session } from '../../stores/chat/session.ts'
import { type McpState, useMcpStore } from '../../stores/mcp-store.ts'
import { type AgentConnections, registerConnections } from '../agent/prompt/user-rules.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { checkLength } from './answer-length.ts'
import type { ToolHandler } from './tool-types.ts'

/** With any other name the model servers refuse the whole request, whatever it is about. */
const TAKEN_NAMES = /^[\w-]{1,64}$/

/** Runs from the start of the page; answers how it ends. */
export function offerMcpTools(): () => void {
  let registered: string[] = []
  const register = (state: McpState) => {
    const handlers = state.activeMcpIds.length ? useMcpStore.getState().getActiveMcps().flatMap(toolsOf) : []
    for (const name of registered) toolRegistry.unregister(name)
    for (const handler of handlers) toolRegistry.register(handler)
    registered = handlers.map(({ definition }) => definition.name)
  }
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
  // The host keeps its connections while a page is loaded anew.
  const { loadServers, refreshAllServers } = useMcpStore.getState()
  void loadServers()
  void refreshAllServers()
  return () => {
    stopRegistering()
    stopListening()
  }
}

function describeActiveServers(session: Session): Partial<AgentConnections> {
  const { getActiveMcps, serverStatuses } = useMcpStore.getState()
  const mcpServers = getActiveMcps().flatMap((server) => {
    const toolNames = toolsOf(server).map(({ definition }) => definition.name)
    if (toolNames.length) return { ...server, toolNames }
    // Nobody in a bot's chat could connect it.
    const isMissing = serverStatuses[server.id] !== 'connected' && !answersChat(session)
    return isMissing ? { ...server, toolNames, isMissing } : []
  })
  return { mcpServers }
}

function toolsOf(server: McpServerConfig): ToolHandler[] {
  const tools = useMcpStore.getState().serverTools[server.id] ?? []
  return tools.flatMap((tool) => {
    const handler = toHandler(server, tool)
    if (TAKEN_NAMES.test(handler.definition.name)) return handler
    console.warn(`[MCP] The tool ${tool.name} of ${server.name} is not offered: no model takes its name.`)
    return []
  })
}

function toHandler({ id, name }: McpServerConfig, tool: McpToolInfo): ToolHandler {
  const { properties = {}, required = [], $defs, definitions } = tool.inputSchema
  return {
    definition: {
      name: `mcp__${id}__${tool.name}`,
      description: `[MCP: ${name}] ${tool.description || tool.name}`,
      // Of the rest only what the properties may refer to.
      inputSchema: {
        type: 'object',
        properties,
        required,
        ...($defs !== undefined && { $defs }),
        ...(definitions !== undefined && { definitions }),
      },
    },
    requiresApproval: () => true,
    async execute(input, { ipc, signal }) {
      const call = { serverId: id, toolName: tool.name, args: input }
      const answer = await ipc.invoke('McpService.callTool', call, signal)
      if (answer.error !== undefined) throw new Error(answer.error || 'MCP tool call failed')
      const { isError, content } = Object(answer.result)
      if (!isError) return toToolResult(answer.result)
      const texts = textsOf(Array.isArray(content) ? content : []).join('\n')
      throw new Error(checkLength(texts || JSON.stringify(answer.result), ASK_FOR_LESS))
    },
  }
}

const ASK_FOR_LESS = 'Ask the tool for less at a time.'

/** The server's answer as it is, but for its pictures: as text, one of them would fill the model's context. */
function toToolResult(result: unknown): ToolResultContent {
  const { content } = Object(result)
  const images: ImageBlock[] = []
  const withoutImages = (item: unknown) => {
    const { type, data, mimeType } = Object(item)
    if (type !== 'image' || typeof data !== 'string') return item
    images.push({ type: 'image', source: { type: 'base64', mediaType: String(mimeType), data } })
    return { type, mimeType }
  }
  const text = JSON.stringify(
    Array.isArray(content) ? { ...Object(result), content: content.map(withoutImages) } : result,
  )
  checkLength(text, ASK_FOR_LESS)
  return images.length ? [{ type: 'text', text }, ...images] : text
}
