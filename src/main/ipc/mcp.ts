/*
 * Answers the page's calls about MCP servers. Changes to the stored servers go through `list`,
 * while connections, tool calls and states come from one `McpManager`, which `loadManager` creates
 * for the first connection or request. Queries await `loading` as it stands, so before that they
 * find no client and fall back to defaults. `attempt` and `ask` turn whatever is thrown inside
 * them into an answer with `success: false`.
 */
import type { Done, Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { McpAnswer, McpServerInfo } from '#shared/services/mcp.ts'
import type { Host } from '../host.ts'
import type { McpManager } from '../mcp/manager.ts'
import { openServerList, withBrowser } from '../mcp/server-list.ts'

export function registerMcpHandlers(host: Host): void {
  const { channel, whenStopping } = host
  const list = openServerList(host)
  let loading: Promise<McpManager> | undefined

  /** Loads the protocol's library with the first server that is connected, since listing servers does without it. */
  const loadManager = () => {
    // Assigned before the import has ended, so calls that arrive meanwhile share one manager and
    // its clients.
    loading ??= import('../mcp/manager.ts').then(
      ({ McpManager }) => new McpManager((id) => channel.emit('McpService.serverChanged', { id })),
    )
    return loading
  }
  // `loading` is read when the application stops, not here. If it is still undefined then, there
  // is nothing to disconnect and the library is not loaded for it.
  whenStopping('mcp servers', async () => (await loading)?.disconnectAll())

  const findClient = async (id: string) => (await loading)?.find(id)
  const describe = async (id: string): Promise<McpServerInfo> => {
    const client = await findClient(id)
    const { status = 'disconnected', tools = [], resources = [], prompts = [], error, words } = client ?? {}
    return { id, status, tools, resources, prompts, error, words }
  }
  const ask = async (
    id: string,
    method: string,
    params: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<McpAnswer> => {
    try {
      return { success: true, result: await (await loadManager()).request(id, method, params, signal) }
    } catch (error) {
      return { success: false, error: errorMessage(error) }
    }
  }

  channel.serve('McpService', {
    listServers: list.readWithSecrets,
    addServer: (server) => attempt(() => list.add(server)),
    updateServer: ({ id, patch }) =>
      attempt(async () => {
        if (!(await list.update(id, patch))) throw new Error('Server not found')
      }),
    removeServer: (id) =>
      attempt(async () => {
        // The connection goes first: if closing it throws, `attempt` answers with the failure and
        // the server stays in the list.
        await (await loading)?.disconnectServer(id)
        await list.remove(id)
      }),
    connectServer: (id) =>
      attempt(async () => {
        const server = await list.find(id)
        if (!server) throw new Error('Server not found')
        await (await loadManager()).connectServer(withBrowser(server))
      }),
    async disconnectServer(id) {
      await (await loading)?.disconnectServer(id)
      return { success: true }
    },
    getStatus: async (id) => (await findClient(id))?.status ?? 'disconnected',
    // Null means that there is no client, even for a server in the list. `getAllServersInfo`
    // describes the same server as disconnected.
    getServerInfo: async (id) => ((await findClient(id)) ? describe(id) : null),
    getAllServersInfo: async () => Promise.all((await list.read()).map(({ id }) => describe(id))),
    getTools: async (id) => (await findClient(id))?.tools ?? [],
    getResources: async (id) => (await findClient(id))?.resources ?? [],
    getPrompts: async (id) => (await findClient(id))?.prompts ?? [],
    callTool: ({ serverId, toolName, args }, signal) =>
      ask(serverId, 'tools/call', { name: toolName, arguments: args }, signal),
    readResource: ({ serverId, uri }, signal) => ask(serverId, 'resources/read', { uri }, signal),
    getPrompt: ({ serverId, promptName, args }, signal) =>
      ask(serverId, 'prompts/get', { name: promptName, arguments: args }, signal),
    refreshCapabilities: (id) => attempt(async () => (await findClient(id))?.refreshCapabilities()),
  })
}

async function attempt(change: () => Promise<void>): Promise<Done | Failed> {
  try {
    await change()
    return { success: true }
  } catch (error) {
    // `Object` makes an object of whatever was thrown, so reading `words` from a thrown null gives
    // undefined and no second error.
    return { success: false, error: errorMessage(error), words: Object(error).words }
  }
}
