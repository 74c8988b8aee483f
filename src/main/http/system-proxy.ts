/** Requests that go the way of the system's proxy settings. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Dispatcher } from 'undici'
import { sendDirectly } from './direct.ts'
import { type HttpResponse, type OutgoingRequest, piecesOf } from './exchange.ts'
import {
  type ProxySettings,
  proxyFor,
  readEnvironment,
  readGnomeSettings,
  readMacSettings,
  readWindowsSettings,
} from './proxy-rules.ts'

const run = promisify(execFile)

export async function sendBySystemProxy(
  request: OutgoingRequest,
  signal: AbortSignal,
): Promise<HttpResponse> {
  const address = new URL(request.url.trim())
  const proxy = proxyFor(address, readEnvironment(process.env) ?? (await desktopSettings()))
  const sendable = { ...request, url: address.href, headers: sanitizeHeaders(request.headers) }
  // Here the caller's own time-outs hold.
  if (!proxy) return sendDirectly(sendable, { signal, silenceMs: 0, onSilence: () => undefined })

  const pieces = piecesOf(request)
  const undici = await import('undici')
  const { statusCode, headers, body } = await undici.request(address, {
    method: request.method as Dispatcher.HttpMethod,
    headers: sendable.headers,
    body: pieces.length ? Buffer.concat(pieces) : undefined,
    signal,
    dispatcher: await dispatcherFor(proxy),
  })
  return { statusCode, headers, body }
}

/** Kept, because their connections serve the next request as well. */
const dispatchers = new Map<string, Dispatcher>()

async function dispatcherFor(proxy: string): Promise<Dispatcher> {
  const { ProxyAgent } = await import('undici')
  const known = dispatchers.get(proxy)
  if (known) return known
  const noLimits = { connectTimeout: 0, headersTimeout: 0, bodyTimeout: 0 }
  const dispatcher = new ProxyAgent({ ...noLimits, uri: proxy })
  dispatchers.set(proxy, dispatcher)
  return dispatcher
}

/** Of two headers whose names differ only in case the later one holds, as on the direct road. */
function sanitizeHeaders(headers: Record<string, unknown>): Record<string, string> {
  const sendable = new Map<string, [name: string, value: string]>()
  for (const [name, given] of Object.entries(headers)) {
    const value = String(given ?? '')
    if (value && !/[\r\n]/.test(value)) sendable.set(name.toLowerCase(), [name, value])
  }
  return Object.fromEntries(sendable.values())
}

const SETTINGS_COMMANDS: Partial<
  Record<NodeJS.Platform, { command: string[]; read(output: string): ProxySettings }>
> = {
  darwin: { command: ['scutil', '--proxy'], read: readMacSettings },
  linux: { command: ['gsettings', 'list-recursively', 'org.gnome.system.proxy'], read: readGnomeSettings },
  win32: {
    command: ['reg', 'query', 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'],
    read: readWindowsSettings,
  },
}

const SETTINGS_KEPT_MS = 10_000
let desktop: { readAt: number; settings: Promise<ProxySettings> } | undefined

function desktopSettings(): Promise<ProxySettings> {
  if (!desktop || performance.now() - desktop.readAt > SETTINGS_KEPT_MS) {
    desktop = { readAt: performance.now(), settings: readDesktopSettings() }
  }
  return desktop.settings
}

async function readDesktopSettings(): Promise<ProxySettings> {
  const source = SETTINGS_COMMANDS[process.platform]
  const [command, ...args] = source?.command ?? []
  if (!source || !command) return { bypass: [] }
  try {
    return source.read((await run(command, args, { timeout: 2000 })).stdout)
  } catch (error) {
    // A desktop without these settings has no such command; anything else is worth knowing.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn('[API Proxy] The proxy settings of the system could not be read:', error)
    return { bypass: [] }
  }
}
