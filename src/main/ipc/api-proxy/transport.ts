/** One HTTP exchange with a server, without a proxy or through the one that the system names for it. */
import { type IncomingHttpHeaders, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { Readable } from 'node:stream'
import type { HttpRequest } from '#shared/services/api-proxy.ts'

export interface HttpResponse {
  statusCode: number
  headers: IncomingHttpHeaders
  body: Readable
}

/**
 * A server that is 250 ms away would answer none of its addresses within Node's own limit for trying one.
 */
const ADDRESS_ATTEMPT_MS = 2000

/**
 * Throws at once when the address or a header cannot be sent at all. The connection may stay silent for
 * `silenceMs` (0: for ever) from its start to the end of the body.
 */
export function sendDirectly(
  { url, method, headers, body }: HttpRequest,
  signal: AbortSignal,
  silenceMs: number,
  onSilence: () => void,
): Promise<HttpResponse> {
  const bytes = body ? Buffer.from(body) : undefined
  const send = new URL(url).protocol === 'https:' ? requestHttps : requestHttp
  const options = {
    method,
    headers: bytes ? { ...headers, 'Content-Length': bytes.byteLength } : headers,
    signal,
    timeout: silenceMs,
    autoSelectFamilyAttemptTimeout: ADDRESS_ATTEMPT_MS,
  }
  const open = (agent?: false) => send(url, { ...options, agent }).on('timeout', onSilence)

  return new Promise((resolve, reject) => {
    const exchange = (request: ReturnType<typeof open>, mayRepeat: boolean) => {
      let answered = false
      request.on('response', (response) => {
        answered = true
        resolve({ statusCode: response.statusCode ?? 0, headers: response.headers, body: response })
      })
      request.on('error', (error: NodeJS.ErrnoException) => {
        // The server closed a connection kept from an earlier request just as this one set out.
        const isStale = request.reusedSocket && !answered && error.code === 'ECONNRESET'
        if (mayRepeat && isStale && !signal.aborted) exchange(open(false), false)
        else reject(error)
      })
      request.end(bytes)
    }
    exchange(open(), true)
  })
}
