import type { McpServerConfig } from '#shared/services/mcp.ts'

/** Models know a server's tool by a name that begins with the server's id, or with the start of it where that is too long. */
export const prefixOf = (serverId: string) => `mcp__${serverId}__`
export const shortPrefixOf = (serverId: string) => prefixOf(serverId.slice(0, 8))

/** People know the server by its own name. */
export function labelTool(name: string, servers: Pick<McpServerConfig, 'id' | 'name'>[]): string {
  for (const server of servers) {
    const prefix = [prefixOf(server.id), shortPrefixOf(server.id)].find((start) => name.startsWith(start))
    if (prefix) return `${server.name} · ${name.slice(prefix.length)}`
  }
  return name
}
