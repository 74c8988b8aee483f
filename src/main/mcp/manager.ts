/** The connections to all servers, by the id of the server. */
import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { errorMessage } from '#shared/error-message.ts'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import { McpClientWrapper } from './client-wrapper.ts'

export class McpManager {
  readonly #clients = new Map<string, McpClientWrapper>()
  readonly #onChange: (id: string) => void

  /**
   * `onChange` is called when a connection is lost, after each attempt to bring it back, and when the server's tools,
   * resources or prompts have changed.
   */
  constructor(onChange: (id: string) => void) {
    this.#onChange = onChange
  }

  find(id: string): McpClientWrapper | undefined {
    return this.#clients.get(id)
  }

  async connectServer(config: McpServerConfig): Promise<McpClientWrapper> {
    const { id, name } = config
    // Two of the same program at once would quarrel about its files and ports.
    const before = this.#clients.get(id)?.disconnect()
    const client = new McpClientWrapper(config, () => this.#onChange(id))
    this.#clients.set(id, client)
    try {
      await client.connect(before)
      console.log('[McpManager]', `Connected ${name} (${id})`)
      return client
    } catch (error) {
      console.error('[McpManager]', `Failed to connect ${name} (${id}):`, errorMessage(error))
      throw error
    }
  }

  async disconnectServer(id: string): Promise<void> {
    const client = this.#clients.get(id)
    this.#clients.delete(id)
    await client?.disconnect()
  }

  async disconnectAll(): Promise<void> {
    await Promise.all([...this.#clients.keys()].map((id) => this.disconnectServer(id)))
    console.log('[McpManager] All MCP servers disconnected')
  }

  /** A server that has ended or was started anew meanwhile is connected again first. */
  async request(
    id: string,
    method: string,
    params: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<unknown> {
    const client = this.#clients.get(id)
    if (!client) throw new Error(`MCP server ${id} is not connected`)
    if (client.isLost) return (await this.#bringBack(client)).request(method, params, signal)
    try {
      return await client.request(method, params, signal)
    } catch (error) {
      if (!isForgotten(error)) throw error
      return (await this.#bringBack(client)).request(method, params, signal)
    }
  }

  /** Several requests may find the server gone at the same time: the first one connects it for all. */
  async #bringBack(gone: McpClientWrapper): Promise<McpClientWrapper> {
    const { id } = gone.config
    const current = this.#clients.get(id)
    if (current && current !== gone) return current
    const { tools, resources, prompts } = gone
    try {
      return await this.connectServer(gone.config)
    } catch (error) {
      // The server's network may be away for a while: agents go on being offered its tools, and the next call tries again.
      const failed = this.#clients.get(id)
      if (failed?.status === 'error')
        Object.assign(failed, { isLost: true, tools, resources, prompts } satisfies Partial<McpClientWrapper>)
      throw error
    } finally {
      this.#onChange(id)
    }
  }
}

/**
 * Whether a server was started anew and no longer knows the connection. Then it has done nothing of what it was asked, and
 * can be asked again. Some use the status of any bad request for this, and only their words tell the two apart.
 */
function isForgotten(error: unknown): boolean {
  if (!(error instanceof StreamableHTTPError)) return false
  return error.code === 404 || (error.code === 400 && /session|initiali[sz]ed/i.test(error.message))
}
