/** Sends a request straight to its server, unless `Road` says otherwise. */
import type { Agent } from 'node:http'
import { request as requestHttps, Agent as SecureAgent, globalAgent as secureAgent } from 'node:https'
import { type HttpResponse, type Limits, type OutgoingRequest, piecesOf, sizeOf } from './exchange.ts'
import { Agent as PlainAgent, globalAgent as plainAgent, request as requestHttp } from './node-http.ts'

/** A server that is 250 ms away would answer none of its addresses within Node's own limit for trying one. */
const ADDRESS_ATTEMPT_MS = 2000

interface Road {
  /** Sent in place of the address's path: a proxy that passes requests on needs the whole address here. */
  path?: string
  /**
   * `kept` keeps its connections for further requests, and `single` does not. Both give only connections that are open
   * already. Without them, Node's own agents open one.
   */
  agents?: { kept: Agent; single: Agent }
}

/** An agent that keeps no connection, and takes the proxy that Node itself may have been told to use. */
function createSingle(isSecure: boolean): Agent {
  const { proxyEnv } = Object(isSecure ? secureAgent : plainAgent).options
  return isSecure ? new SecureAgent({ proxyEnv }) : new PlainAgent({ proxyEnv })
}

export async function sendDirectly(
  outgoing: OutgoingRequest,
  { signal, silenceMs, onSilence, onUnsent, lookup, isAlone }: Limits,
  { agents, ...road }: Road = {},
): Promise<HttpResponse> {
  const { url, method, headers } = outgoing
  const pieces = piecesOf(outgoing)
  const length = sizeOf(pieces)
  const isSecure = new URL(url).protocol === 'https:'
  const send = isSecure ? requestHttps : requestHttp
  const options = {
    method,
    headers: length ? { ...headers, 'Content-Length': length } : headers,
    signal,
    timeout: silenceMs,
    autoSelectFamilyAttemptTimeout: ADDRESS_ATTEMPT_MS,
    ...(lookup && { lookup }),
    ...road,
  }

  return new Promise((resolve, reject) => {
    const exchange = (agent: Agent | false | undefined) => {
      const request = send(url, { ...options, agent })
      // `silenceMs` 0 means no limit.
      if (silenceMs) request.on('timeout', onSilence)
      let answered = false
      let isConnected = false
      const fail = (error: unknown) => {
        if (!isConnected) onUnsent?.()
        reject(error)
      }
      // A request that is given up while a proxy still connects it reports no error.
      const giveUp = () => fail(signal.reason)
      signal.addEventListener('abort', giveUp)
      if (signal.aborted) giveUp()
      request.on('socket', (socket) => {
        signal.removeEventListener('abort', giveUp)
        const connected = () => {
          isConnected = true
        }
        if (request.reusedSocket || agents) connected()
        else socket.once(isSecure ? 'secureConnect' : 'connect', connected)
      })
      request.on('response', (response) => {
        answered = true
        resolve({ statusCode: response.statusCode ?? 0, headers: response.headers, body: response })
      })
      request.on('error', (error: NodeJS.ErrnoException) => {
        signal.removeEventListener('abort', giveUp)
        // The server closed a connection kept from an earlier request just as this one set out.
        const isStale = request.reusedSocket && !answered && error.code === 'ECONNRESET'
        if (isStale && !signal.aborted) exchange(agents?.single ?? createSingle(isSecure))
        else fail(error)
      })
      // The body goes together with the head, in as few packets as it takes.
      request.cork()
      for (const piece of pieces) request.write(piece)
      request.end()
    }
    // With `lookup`, no kept connection will do: it may have found its server in another way.
    exchange(isAlone || lookup ? (agents?.single ?? false) : agents?.kept)
  })
}
