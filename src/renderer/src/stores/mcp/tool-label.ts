import type { McpServerConfig } from '#shared/services/mcp.ts'

/** Models know a server's tool by a name with the server's id in it; people know the server by its own. */
export function labelTool(name: string, servers: Pick<McpServerConfig, 'id' | 'name'>[]): string {
  const server = servers.find(({ id }) => name.startsWith(`mcp__${id}__`))
  return server ? `${server.name} · ${name.slice(`mcp__${server.id}__`.length)}` : name
}
