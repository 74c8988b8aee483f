export interface ConnectedMcpServer {
  name: string
  transport: string
  description?: string | undefined
  /** The names under which its tools are registered. */
  toolNames: string[]
}

export function describeMcpServers(servers: ConnectedMcpServer[]): string {
  const lines = servers.flatMap(({ name, transport, description = '', toolNames }) => [
    `- **${name}** (${toolNames.length} tools, transport: ${transport})`,
    ...(description.trim() ? [`  ${description.trim()}`] : []),
    ...(toolNames.length ? [`  Available tools: ${toolNames.map((tool) => `\`${tool}\``).join(', ')}`] : []),
  ])
  return `## Active MCP Servers
${lines.join('\n')}

MCP tools are prefixed with \`mcp__{serverId}__{toolName}\`. Call them like any other tool — they are routed to the corresponding MCP server automatically.
MCP tools require user approval before execution.`
}
