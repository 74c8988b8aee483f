/** One connection to a server, from the attempt to its end; connecting again makes a new one. */
import { AsyncLocalStorage } from 'node:async_hooks'
import { homedir } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { SSEClientTransport, SseError } from '@modelcontextprotocol/sdk/client/sse.js'
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import {
  PromptListChangedNotificationSchema,
  ResourceListChangedNotificationSchema,
  ResultSchema,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js'
import type { FailureWords } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import type {
  McpPromptInfo,
  McpResourceInfo,
  McpServerConfig,
  McpStatus,
  McpToolInfo,
} from '#shared/services/mcp.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { userEnvironment } from '../commands/user-environment.ts'
import { createRedactor } from '../http/log-text.ts'
import { fetchAllPrompts, fetchAllResources, fetchAllTools } from './capabilities.ts'
import { readNamedValues } from './command-line.ts'
import { hostFetch } from './host-fetch.ts'
import { passOn } from './passed-environment.ts'
import { StdioTransport } from './stdio-transport.ts'

/** A program that is started for the first time is often downloaded first. */
const CONNECT_MS = { stdio: 180_000, sse: 30_000, 'streamable-http': 30_000 }
/** A tool may work for long, and whoever waits for it can stop it; this only ends what nobody waits for any more. */
const REQUEST_MS = 3_600_000

const CLOSED = 'The server closed the connection'
const FAREWELL_MS = 1000
const PING_MS = 10_000

/** The words with which the library gives up a stream, since it has no code for that. */
const GIVEN_UP = /^Maximum reconnection attempts/

const CHANGES = [
  ToolListChangedNotificationSchema,
  ResourceListChangedNotificationSchema,
  PromptListChangedNotificationSchema,
]

/**
 * Passes the signal of a request on to the HTTP exchange that carries it. When a request is aborted, the library tells the
 * server so but goes on listening, and some servers never end the answer.
 */
const asking = new AsyncLocalStorage<AbortSignal>()

export class McpClientWrapper {
  readonly config: McpServerConfig
  status: McpStatus = 'disconnected'
  error: string | undefined
  words: FailureWords | undefined
  tools: McpToolInfo[] = []
  resources: McpResourceInfo[] = []
  prompts: McpPromptInfo[] = []
  /** The server speaks by server-sent events, though its record says streamable HTTP. */
  usedFallback = false
  /** True when a connected server has gone without anybody disconnecting it. */
  isLost = false

  /** Why the latest request failed on its way. The library passes on only the message of such an error. */
  #unanswered: unknown

  readonly #onChange: () => void
  readonly #disconnected = new AbortController()
  readonly #tag: string
  readonly #hideSecrets: (text: string) => string
  /**
   * `left` aborts all requests of this connection: the library forgets an answer that it did not expect, which would then go
   * on for ever.
   */
  #connection: { client: Client; transport: Transport; left: AbortController } | undefined
  #attempt: Promise<void> | undefined
  #lastLook = Promise.resolve()
  #isNextLookWaiting = false

  /** `onChange` is called when the connection is lost, or the server's tools, resources or prompts have changed. */
  constructor(config: McpServerConfig, onChange: () => void) {
    this.config = config
    this.#onChange = onChange
    this.#tag = `[MCP:${config.name}]`
    const { url = '', headers, env, args = [] } = config
    this.#hideSecrets = createRedactor({ url, headers: { ...readNamedValues(args), ...env, ...headers } })
  }

  /** Connects once `before` has settled. */
  connect(before?: Promise<void>): Promise<void> {
    this.status = 'connecting'
    this.#attempt ??= this.#connect(before)
    return this.#attempt
  }

  async disconnect(): Promise<void> {
    this.#disconnected.abort(new Error(`${this.config.name} was disconnected`))
    await this.#cleanUp()
    this.status = 'disconnected'
    this.error = undefined
    this.words = undefined
    this.tools = []
    this.resources = []
    this.prompts = []
    console.log(this.#tag, 'Disconnected')
  }

  async refreshCapabilities(): Promise<void> {
    const client = this.#connection?.client
    if (!client || this.status !== 'connected') return
    const list = <Info>(kind: string, found: Promise<Info[]>) =>
      found.catch((error): Info[] => {
        console.warn(this.#tag, `Its ${kind} could not be listed:`, errorMessage(error))
        return []
      })
    this.tools = await list('tools', fetchAllTools(client))
    this.resources = await list('resources', fetchAllResources(client))
    this.prompts = await list('prompts', fetchAllPrompts(client))
  }

  /** Some servers announce a hundred changes one by one: a single look after the current one finds them all. */
  async #hearOfChange(): Promise<void> {
    if (this.#isNextLookWaiting) return
    this.#isNextLookWaiting = true
    await this.#lastLook
    this.#isNextLookWaiting = false
    this.#lastLook = this.refreshCapabilities()
    await this.#lastLook
    this.#onChange()
  }

  /** The answer as the server gives it. */
  async request(method: string, params: Record<string, unknown>, signal: AbortSignal): Promise<unknown> {
    // A request that comes too early waits until the attempt to connect is over.
    await this.#attempt?.catch(() => undefined)
    const connection = this.#connection
    if (!connection || this.status !== 'connected') {
      const reason = this.error ? `: ${this.error}` : ''
      throw new Error(`MCP server "${this.config.name}" is not connected${reason}`)
    }
    // Servers report progress, which prolongs the timeout, only when somebody listens for it.
    const limits = { signal, timeout: REQUEST_MS, resetTimeoutOnProgress: true, onprogress: () => undefined }
    try {
      const { client } = connection
      const result = await asking.run(signal, () => client.request({ method, params }, ResultSchema, limits))
      return result.isError ? changeTexts(result, this.#hideSecrets) : result
    } catch (error) {
      this.#clean(error)
      // The program has ended in the middle of its work.
      if (this.isLost && this.error) throw new Error(this.error, { cause: error })
      throw error
    }
  }

  async #connect(before: Promise<void> | undefined): Promise<void> {
    const { transport, url, autoFallback } = this.config
    await before
    try {
      try {
        await this.#tryConnect(transport)
      } catch (first) {
        // A server that refuses the sign-in by one way refuses it by the other as well.
        const isRefused = first instanceof StreamableHTTPError && [401, 403].includes(first.code ?? 0)
        const mayFallBack = transport === 'streamable-http' && autoFallback !== false && url && !isRefused
        if (!mayFallBack || this.#disconnected.signal.aborted) throw first
        console.log(this.#tag, 'Streamable HTTP failed, falling back to SSE...')
        await this.#tryConnect('sse').catch((second) => {
          const [reason, other] = [describe(first), describe(second)]
          // Both ways have failed for the same reason, such as where nobody answers.
          if (other.includes(reason)) throw first
          const [words, otherWords] = [this.#findWords(first), this.#findWords(second)]
          throw fail(
            `Streamable HTTP and SSE fallback both failed: ${other} (Streamable HTTP: ${reason})`,
            // `wrongPath` from the SSE fallback says little, since most servers have nothing at their address for it.
            otherWords && otherWords.reason !== 'wrongPath' ? otherWords : words,
          )
        })
        this.usedFallback = true
      }
    } catch (error) {
      this.#clean(error)
      await this.#cleanUp()
      if (!this.#disconnected.signal.aborted) {
        this.status = 'error'
        this.error = describe(error)
        this.words = this.#findWords(error)
      }
      throw fail(describe(error), this.#findWords(error), error)
    }
  }

  async #tryConnect(type: McpServerConfig['transport']): Promise<void> {
    const { signal } = this.#disconnected
    await this.#cleanUp()
    const left = new AbortController()
    const transport = await this.#createTransport(type, left.signal)
    signal.throwIfAborted()
    const client = new Client({ name: 'Zenthari', version: '1.0.0' }, { capabilities: {} })
    client.onclose = () => this.#lose(transport)
    client.onerror = (error) => {
      if (this.status !== 'connected') return
      // An SSE stream has broken: earlier requests get no answer any more, even if the library opens another stream.
      if (error instanceof SseError) void client.close()
      // The server may have refused only this stream, and still answer requests over others. A ping finds out.
      if (GIVEN_UP.test(error.message)) client.ping({ timeout: PING_MS }).catch(() => client.close())
    }
    for (const change of CHANGES) client.setNotificationHandler(change, () => this.#hearOfChange())
    this.#connection = { client, transport, left }
    const timeout = CONNECT_MS[type]
    try {
      // A server that opens its stream and then says nothing is not noticed by the library.
      const overdue = AbortSignal.any([signal, AbortSignal.timeout(timeout)])
      const connected = client.connect(transport, { timeout }).then(() => true)
      if (!(await unlessAborted(connected, overdue)))
        throw fail(`It did not answer within ${timeout / 1000} seconds`, { reason: 'silent' })
      if (!client.transport) throw fail(CLOSED, { reason: 'closed' })
    } catch (error) {
      signal.throwIfAborted()
      if (!(transport instanceof StdioTransport)) throw error
      // The program is described before it is closed: how it ends then is not the reason.
      const reason = transport.hasEnded ? undefined : errorMessage(error)
      const description = transport.describe(reason)
      await transport.close()
      throw fail(reason ? description : transport.describe(), transport.words ?? Object(error).words, error)
    }
    this.status = 'connected'
    await this.refreshCapabilities()
    if (this.isLost) throw fail(this.error ?? '', this.words)
    const counts = `${this.tools.length} tools, ${this.resources.length} resources, ${this.prompts.length} prompts`
    console.log(this.#tag, `Connected by ${type}: ${counts}`)
  }

  async #createTransport(type: McpServerConfig['transport'], left: AbortSignal): Promise<Transport> {
    const { command, args = [], cwd, url } = this.config
    const [env, headers] = [withNames(this.config.env), withNames(this.config.headers)]
    if (type === 'stdio') {
      if (!command) throw fail('stdio transport requires a command', { reason: 'noCommand' })
      const whole = await userEnvironment()
      const given = Object.keys(env).length ? { ...whole, ...env } : passOn(whole)
      return new StdioTransport({ command, args, cwd: cwd || homedir(), env: given })
    }
    const fetch: FetchLike = (url, { signal, ...init } = {}) => {
      const asked = asking.getStore()
      // When the request has aborted already, this is the message that tells the server so, and has to go out.
      const signals = [left, signal, asked?.aborted ? undefined : asked]
      const request = { ...init, signal: AbortSignal.any(signals.filter((given) => !!given)) }
      return hostFetch(url, request).catch((error) => {
        this.#unanswered = error
        throw error
      })
    }
    const options = { fetch, requestInit: { headers } }
    if (type === 'sse') {
      if (!url) throw fail('SSE transport requires a URL', { reason: 'noAddress' })
      return new SSEClientTransport(new URL(url), options)
    }
    if (type !== 'streamable-http') throw new Error(`Unknown transport type: ${type}`)
    if (!url) throw fail('Streamable HTTP transport requires a URL', { reason: 'noAddress' })
    return new StreamableHTTPClientTransport(new URL(url), options)
  }

  #findWords(error: unknown): FailureWords | undefined {
    const isUnanswered = error instanceof SseError && !error.code
    const { code, words } = Object(isUnanswered ? this.#unanswered : error)
    return Object.hasOwn(REASONS, String(code)) ? { reason: REASONS[code] as string } : words
  }

  /** Hides keys in an error: some servers repeat in their refusal what they were given, and the model reads it as well. */
  #clean(error: unknown): void {
    if (error instanceof Error) error.message = this.#hideSecrets(error.message)
  }

  #lose(transport: Transport): void {
    if (this.#connection?.transport !== transport || this.status !== 'connected') return
    this.isLost = true
    this.status = 'error'
    const program = transport instanceof StdioTransport ? transport : undefined
    this.error = program ? this.#hideSecrets(program.describe()) : CLOSED
    this.words = program ? program.words : { reason: 'closed' }
    console.warn(this.#tag, 'Connection lost:', this.error)
    this.#onChange()
  }

  async #cleanUp(): Promise<void> {
    const connection = this.#connection
    this.#connection = undefined
    if (!connection) return
    const { transport, left } = connection
    try {
      // Without this, the server would keep the session. One that does not answer is not waited for.
      if (transport instanceof StreamableHTTPClientTransport)
        await Promise.race([transport.terminateSession().catch(() => undefined), sleep(FAREWELL_MS)])
      await connection.client.close()
      await transport.close()
    } catch (error) {
      console.warn(this.#tag, 'Could not be closed:', errorMessage(error))
    } finally {
      left.abort()
    }
  }
}

/** Leaves out values without a name, of which nobody knows what they mean. */
const withNames = (pairs: Record<string, string> | null | undefined) =>
  Object.fromEntries(Object.entries(pairs ?? {}).filter(([name]) => name))

const fail = (message: string, words?: FailureWords, cause?: unknown) =>
  Object.assign(new Error(message, { cause }), { words })

/** Why a connection has failed, by HTTP status or by Node's error code. */
const REASONS: Record<string, string> = {
  401: 'refused',
  403: 'refused',
  404: 'wrongPath',
  407: 'proxyFailed',
  ERR_INVALID_URL: 'badAddress',
  ERR_INVALID_PROTOCOL: 'badAddress',
}

/** Puts the status of a refusal before its words, which the library does not do. */
function describe(error: unknown): string {
  const { code } = Object(error)
  const isStatus = error instanceof StreamableHTTPError || error instanceof SseError
  return isStatus && code > 0 ? `HTTP ${code}: ${error.message}` : errorMessage(error)
}

function changeTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value)
  if (Array.isArray(value)) return value.map((entry) => changeTexts(entry, change))
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, changeTexts(part, change)]))
}
