import type { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import type { StreamRequest } from '#shared/services/api-proxy.ts'
import type { Channel } from '../../channel/channel.ts'
import { describeFailure, isSetUpFailure, wordsOf } from '../../http/failure.ts'
import { createRedactor, loggableUrl } from '../../http/log-text.ts'
import { tellRedirection } from '../../http/redirection.ts'
import { readRetryAfter } from '../../http/retry-after.ts'
import { send } from '../../http/send.ts'
import { gatherText } from './gather-text.ts'
import { completeBody } from './kept-bodies.ts'
import { extractCodexQuota } from './quota.ts'
import { startTimeOuts } from './time-outs.ts'

/** Of a refusal's body the page gets the beginning, which says why. */
const REFUSAL = { collected: 4000, reported: 2000, logged: 500 }

/**
 * Finds a refusal that a server reports within a stream, since some repeat the key in it. What a model writes does not
 * match: its quotes are escaped.
 */
const FAILURE = /"error"\s*:\s*[{"]/

/**
 * Runs one request to its end and passes its body on, piece by piece as it arrives. One event says how it
 * ended; an abort by the page has none, since the page has left the stream by then.
 */
export async function streamRequest(
  request: StreamRequest,
  { emit, isBehind, whenTaken }: Pick<Channel, 'emit' | 'isBehind' | 'whenTaken'>,
  abort: AbortController,
): Promise<void> {
  const { requestId, url, providerId, providerBuiltinId } = request
  const tag = `[API Proxy] stream-request[${requestId}]`
  const redact = createRedactor(request)
  // Logged behind the request, which would otherwise wait for the line to be written.
  setImmediate(() => console.log(`${tag} ${request.method} ${loggableUrl(url)}`))

  const timeOuts = startTimeOuts(request, abort)
  const { connecting, idle, silenceMs, onSilence } = timeOuts
  let stage = 'request error'
  try {
    connecting.restart()
    const whole = { ...request, body: completeBody(request) }
    const response = await send(whole, { signal: abort.signal, silenceMs, onSilence })
    const { statusCode, headers, body } = response
    connecting.stop()
    stage = 'response error'

    const quota = extractCodexQuota(headers)
    if (quota) emit('ApiProxy.quotaUpdate', { requestId, url, providerId, providerBuiltinId, quota })

    const log = request.useSystemProxy ? startResponseLog(requestId, redact) : undefined
    log?.began(statusCode, headers['content-type'])
    if (statusCode >= 200 && statusCode < 300) {
      const pieces = gatherText((data) => {
        emit('ApiProxy.streamChunk', { requestId, data: FAILURE.test(data) ? redact(data) : data })
        if (!isBehind()) return
        body.pause()
        void whenTaken().then(() => body.resume())
      })
      idle.restart()
      await readText(body, (data) => {
        idle.restart()
        if (!data) return
        log?.received(data)
        pieces.add(data)
      }).finally(pieces.flush)
      log?.ended()
      emit('ApiProxy.streamEnd', { requestId })
    } else {
      let refusal = ''
      connecting.restart()
      await readText(body, (text) => {
        connecting.restart()
        if (refusal.length < REFUSAL.collected) refusal += text
      })
      // The key is hidden, since some servers repeat it, and the page stores what went wrong and sends it with the next
      // request.
      const reason = redact(tellRedirection(response, url) ?? refusal)
      console.error(`${tag} HTTP ${statusCode}: ${reason.slice(0, REFUSAL.logged)}`)
      const error = reason.slice(0, REFUSAL.reported)
      const retryAfterMs = readRetryAfter(headers, error)
      emit('ApiProxy.streamError', {
        requestId,
        error,
        status: statusCode,
        ...(retryAfterMs && { retryAfterMs }),
      })
    }
  } catch (error) {
    const timeOut = timeOuts.reason()
    if (abort.signal.aborted && !timeOut) return
    const message = timeOut ?? redact(describeFailure(error))
    console.error(`${tag} ${isSetUpFailure(error) ? 'fatal error' : stage}: ${message}`)
    emit('ApiProxy.streamError', {
      requestId,
      error: message,
      words: timeOut ? { reason: 'timedOut' } : wordsOf(error),
    })
  } finally {
    connecting.stop()
    idle.stop()
  }
}

/** A character whose bytes arrive in two pieces comes with the second one. */
async function readText(body: Readable, onText: (text: string) => void): Promise<void> {
  const decoder = new TextDecoder()
  body.on('data', (piece: Uint8Array) => onText(decoder.decode(piece, { stream: true })))
  await finished(body)
  onText(decoder.decode())
}

/** For requests through the system proxy, where one wants to know what came through it. */
function startResponseLog(requestId: string, redact: (text: string) => string) {
  let chunks = 0
  return {
    began: (statusCode: number, contentType = '') =>
      console.log(`[API Proxy] Response[${requestId}] ${statusCode} ${contentType}`),
    received(data: string) {
      if (++chunks === 1) console.log(`[API Proxy] First chunk[${requestId}]: ${redact(data).slice(0, 300)}`)
    },
    ended: () => console.log(`[API Proxy] Response end[${requestId}] total chunks: ${chunks}`),
  }
}
