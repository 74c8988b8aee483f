/** Requests that go the way of the system's proxy settings. */
import { sendDirectly } from './direct.ts'
import type { HttpResponse, Limits, OutgoingRequest } from './exchange.ts'
import { findProxy, tellOfScript } from './find-proxy.ts'
import { createSystemAgent } from './system-agent.ts'
import { authorizationFor, refusedBy } from './tunnel.ts'

export async function sendBySystemProxy(request: OutgoingRequest, limits: Limits): Promise<HttpResponse> {
  const address = new URL(request.url.trim())
  const sendable = { ...request, url: address.href, headers: sanitizeHeaders(request.headers) }
  const proxy = await findProxy(address)
  if (!proxy) return sendDirectly(sendable, limits).catch(tellOfScript)
  const isSecure = address.protocol === 'https:'
  // With `lookup`, the proxy must not get the address itself: it would look the name up in its own way.
  if (!isSecure && proxy.startsWith('http') && !limits.lookup) return passOn(sendable, limits, new URL(proxy))
  return sendDirectly(sendable, limits, { agents: isSecure ? AGENTS.https : AGENTS.http })
}

const createAgents = (protocol: 'http:' | 'https:') => ({
  kept: createSystemAgent(protocol, { isKept: true }),
  single: createSystemAgent(protocol),
})
const AGENTS = { http: createAgents('http:'), https: createAgents('https:') }

/**
 * Gives the whole request to the proxy, without a tunnel. An HTTP proxy reads what is not encrypted, and often opens tunnels
 * only to the port of https.
 */
async function passOn(request: OutgoingRequest, limits: Limits, proxy: URL): Promise<HttpResponse> {
  const address = new URL(request.url)
  const { host, origin, pathname, search } = address
  const authorization = authorizationFor(proxy)
  const login = authorizationFor(address)
  const headers = {
    Host: host,
    ...(login && { Authorization: login }),
    ...request.headers,
    ...(authorization && { 'Proxy-Authorization': authorization }),
  }
  const path = origin + pathname + search
  let isReached = true
  const onUnsent = () => {
    isReached = false
    limits.onUnsent?.()
  }
  // `isAlone` avoids Node's own agents: if Node was told to use a proxy, they would reach this one through that.
  const alone = { ...limits, onUnsent, isAlone: true }
  return sendDirectly({ ...request, url: proxy.origin, headers }, alone, { path }).catch((error) => {
    throw isReached || limits.signal.aborted ? error : refusedBy(proxy, host, error)
  })
}

/** Of two headers whose names differ only in case the later one holds, as without these settings. */
function sanitizeHeaders(headers: Record<string, unknown>): Record<string, string> {
  const sendable = new Map<string, [name: string, value: string]>()
  for (const [name, given] of Object.entries(headers)) {
    const value = String(given ?? '')
    if (value && !/[\r\n]/.test(value)) sendable.set(name.toLowerCase(), [name, value])
  }
  return Object.fromEntries(sendable.values())
}
