/** Requests that go straight to their server. */
import { request as requestHttps } from 'node:https'
import { type HttpResponse, type Limits, type OutgoingRequest, piecesOf, sizeOf } from './exchange.ts'
import { request as requestHttp } from './node-http.ts'

/** A server that is 250 ms away would answer none of its addresses within Node's own limit for trying one. */
const ADDRESS_ATTEMPT_MS = 2000

export async function sendDirectly(
  outgoing: OutgoingRequest,
  { signal, silenceMs, onSilence, onUnsent, lookup }: Limits,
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
  }
  const open = (agent?: false) => send(url, { ...options, agent }).on('timeout', onSilence)

  return new Promise((resolve, reject) => {
    const exchange = (request: ReturnType<typeof open>, mayRepeat: boolean) => {
      let answered = false
      let isConnected = false
      request.on('socket', (socket) => {
        const connected = () => {
          isConnected = true
        }
        if (request.reusedSocket) connected()
        else socket.once(isSecure ? 'secureConnect' : 'connect', connected)
      })
      request.on('response', (response) => {
        answered = true
        resolve({ statusCode: response.statusCode ?? 0, headers: response.headers, body: response })
      })
      request.on('error', (error: NodeJS.ErrnoException) => {
        // The server closed a connection kept from an earlier request just as this one set out.
        const isStale = request.reusedSocket && !answered && error.code === 'ECONNRESET'
        if (mayRepeat && isStale && !signal.aborted) exchange(open(false), false)
        else {
          if (!isConnected) onUnsent?.()
          reject(error)
        }
      })
      // Together with the head, in as few packets as it takes.
      request.cork()
      for (const piece of pieces) request.write(piece)
      request.end()
    }
    // A connection kept from an earlier request may have found its server in another way.
    exchange(open(lookup && false), true)
  })
}
