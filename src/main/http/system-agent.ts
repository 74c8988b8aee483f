/** For clients that speak over Node's own HTTP, WebSockets among them: connects them by the system's proxy settings. */
import { once } from 'node:events'
import type { ClientRequestArgs, Agent as PlainAgent } from 'node:http'
import { Agent as SecureAgent } from 'node:https'
import { isIPv6, type LookupFunction } from 'node:net'
import type { Duplex } from 'node:stream'
import { findProxy } from './find-proxy.ts'
import { Agent } from './node-http.ts'
import { openTunnel } from './tunnel.ts'

const LONGEST_OPENING_MS = 30_000
const PORTS = { 'http:': 80, 'https:': 443 }
/** The same values as those of Node's own agents. */
const KEPT = { keepAlive: true, scheduling: 'lifo', timeout: 5000 } as const

/** `isKept`: a connection then waits for the next request to the same server. */
export function createSystemAgent(protocol: 'http:' | 'https:', { isKept = false } = {}): PlainAgent {
  const options = isKept ? KEPT : {}
  const agent = protocol === 'https:' ? new SecureAgent(options) : new Agent(options)
  const connect = agent.createConnection.bind(agent)

  const open = async (options: ClientRequestArgs): Promise<Duplex | null | undefined> => {
    const host = options.host ?? 'localhost'
    const port = Number(options.port) || PORTS[protocol]
    const proxy = await findProxy(new URL(`${protocol}//${isIPv6(host) ? `[${host}]` : host}:${port}`))
    if (!proxy) return connect(options)
    const found = options.lookup ? await resolve(host, options.lookup) : host
    const signal = AbortSignal.timeout(LONGEST_OPENING_MS)
    const tunnel = await openTunnel(proxy, { host: found, port }, signal)
    if (protocol === 'http:') return tunnel
    const socket = connect({ ...options, socket: tunnel } as ClientRequestArgs)
    try {
      // Node takes what a server says before a request for the rest of another one.
      if (socket) await once(socket, 'secureConnect', { signal })
      return socket
    } catch (error) {
      socket?.on('error', () => undefined).destroy()
      throw error
    }
  }
  agent.createConnection = (options, done) => {
    open(options).then(
      (socket) => socket && done?.(null, socket),
      (error) => done?.(error, undefined as unknown as Duplex),
    )
    return undefined
  }
  return agent
}

/** The agent for an address that is given as a text, with http, https, ws or wss. */
export const systemAgentFor = (address: string) =>
  createSystemAgent(/^(https|wss):/i.test(address) ? 'https:' : 'http:')

const resolve = (host: string, lookup: LookupFunction) =>
  new Promise<string>((found, fail) => {
    lookup(host, {}, (error, address) => (error ? fail(error) : found(String(address))))
  })
