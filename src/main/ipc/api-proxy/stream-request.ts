import type { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import type { StreamRequest } from '#shared/services/api-proxy.ts'
import type { Channel } from '../../channel/channel.ts'
import { describeFailure, isSetUpFailure } from './failure.ts'
import { createRedactor, loggableUrl } from './log-text.ts'
import { extractCodexQuota } from './quota.ts'
import { send } from './send.ts'
import { createTimer, readTimeoutFromEnv } from './time-outs.ts'

/** Of a refusal's body the page gets the beginning, which says why. */
const REFUSAL = { collected: 4000, reported: 2000, logged: 500 }

/**
 * Runs one request to its end and passes its body on, piece by piece as it arrives. One event says how it
 * ended; an abort by the page has none, since the page has left the stream by then.
 */
export async function streamRequest(
  request: StreamRequest,
  emit: Channel['emit'],
  abort: AbortController,
): Promise<void> {
  const { requestId, useSystemProxy, url, providerId, providerBuiltinId } = request
  const tag = `[API Proxy] stream-request[${requestId}]`
  const redact = createRedactor(request)
  console.log(`${tag} ${request.method} ${loggableUrl(url)}`)

  const limits = readLimits(useSystemProxy)
  let timeOut: string | undefined
  const giveUp = (kind: string, ms: number, message: string) => {
    if (abort.signal.aborted) return
    console.warn(`[API Proxy] ${kind} timeout (${ms}ms) for ${requestId}`)
    timeOut = message
    abort.abort()
  }
  const loseConnection = () =>
    giveUp('Connection', limits.connection, `Connection timeout (${limits.connection / 1000}s)`)
  const connecting = createTimer(useSystemProxy ? limits.connection : 0, loseConnection)
  const idle = createTimer(limits.idle, () =>
    giveUp('Idle', limits.idle, `Stream idle timeout (${limits.idle / 1000}s with no data)`),
  )

  let stage = 'request error'
  try {
    connecting.restart()
    const { statusCode, headers, body } = await send(request, {
      signal: abort.signal,
      silenceMs: limits.connection,
      onSilence: loseConnection,
    })
    connecting.stop()
    stage = 'response error'

    const quota = extractCodexQuota(headers)
    if (quota) emit('ApiProxy.quotaUpdate', { requestId, url, providerId, providerBuiltinId, quota })

    if (statusCode < 200 || statusCode > 299) {
      let refusal = ''
      idle.restart()
      await readText(body, (text) => {
        if (refusal.length < REFUSAL.collected) refusal += text
      })
      console.error(`${tag} HTTP ${statusCode}: ${redact(refusal.slice(0, REFUSAL.logged))}`)
      const error = `HTTP ${statusCode}: ${refusal.slice(0, REFUSAL.reported)}`
      emit('ApiProxy.streamError', { requestId, error })
      return
    }
    await readText(body, (data) => {
      idle.restart()
      if (data) emit('ApiProxy.streamChunk', { requestId, data })
    })
    emit('ApiProxy.streamEnd', { requestId })
  } catch (error) {
    if (abort.signal.aborted && !timeOut) return
    const message = timeOut ?? describeFailure(error)
    console.error(`${tag} ${isSetUpFailure(error) ? 'fatal error' : stage}: ${redact(message)}`)
    emit('ApiProxy.streamError', { requestId, error: message })
  } finally {
    connecting.stop()
    idle.stop()
  }
}

function readLimits(useSystemProxy = false) {
  const prefix = useSystemProxy ? 'QUORVANE' : 'Zenthari'
  return {
    connection: readTimeoutFromEnv(`${prefix}_API_CONNECTION_TIMEOUT_MS`, 180_000),
    idle: readTimeoutFromEnv(`${prefix}_API_IDLE_TIMEOUT_MS`, 300_000),
  }
}

/** A character whose bytes arrive in two pieces comes with the second one. */
async function readText(body: Readable, onText: (text: string) => void): Promise<void> {
  const decoder = new TextDecoder()
  body.on('data', (piece: Uint8Array) => onText(decoder.decode(piece, { stream: true })))
  await finished(body)
  onText(decoder.decode())
}
