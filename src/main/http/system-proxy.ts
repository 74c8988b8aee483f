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
  // A proxy that reads the address would look it up by itself.
  if (!isSecure && proxy.startsWith('http') && !limits.lookup) return passOn(sendable, limits, new URL(proxy))
  return sendDirectly(sendable, limits, { agents: isSecure ? AGENTS.https : AGENTS.http })
}

const createAgents = (protocol: 'http:' | 'https:') => ({
  kept: createSystemAgent(protocol, { isKept: true }),
  single: createSystemAgent(protocol),
})
const AGENTS = { http: createAgents('http:'), https: createAgents('https:') }

/** Such a proxy reads what is not encrypted, and often connects nobody to other ports than that of https. */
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
  // Whoever has told Node itself to use a proxy would reach this one through it.
  const alone = { ...limits, onUnsent, isAlone: true }
  return sendDirectly({ ...request, url: proxy.origin, headers }, alone, { path }).catch((error) => {
    throw isReached || limits.signal.aborted ? error : refusedBy(proxy, host, error)
  })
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
