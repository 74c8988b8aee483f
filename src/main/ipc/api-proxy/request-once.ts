import type { HttpAnswer, HttpRequest } from '#shared/services/api-proxy.ts'
import { describeFailure, isSetUpFailure, wordsOf } from '../../http/failure.ts'
import { createRedactor, loggableUrl } from '../../http/log-text.ts'
import { readBody } from '../../http/read-body.ts'
import { send } from '../../http/send.ts'

const USUAL_LIMIT_MS = 15_000
/** The longest lists of models have a few megabytes. */
const LARGEST_ANSWER = 32 * 1024 * 1024

/** `error` is set only when the exchange did not come to its end, not for a status such as 404. */
export async function requestOnce(
  { limitMs = USUAL_LIMIT_MS, ...request }: HttpRequest & { limitMs?: number },
  stop: AbortSignal,
): Promise<HttpAnswer> {
  console.log(`[API Proxy] request ${request.method} ${loggableUrl(request.url)}`)
  const redact = createRedactor(request)
  const limit = new AbortController()
  const giveUp = () => limit.abort()
  // Without the system proxy, only the server's silence is limited; through it, the time of the whole exchange.
  const timer = request.useSystemProxy ? setTimeout(giveUp, limitMs) : undefined
  try {
    const signal = AbortSignal.any([limit.signal, stop])
    const limits = { signal, silenceMs: limitMs, onSilence: giveUp }
    const { statusCode, body } = await send(request, limits)
    const text = new TextDecoder().decode(await readBody(body, LARGEST_ANSWER))
    return { statusCode, body: statusCode < 400 ? text : redact(text) }
  } catch (error) {
    if (limit.signal.aborted)
      return { statusCode: 0, error: `Request timed out (${limitMs / 1000}s)`, words: { reason: 'timedOut' } }
    const message = redact(describeFailure(error))
    console.error(`[API Proxy] request ${isSetUpFailure(error) ? 'fatal error' : 'error'}: ${message}`)
    return { statusCode: 0, error: message, words: wordsOf(error) }
  } finally {
    clearTimeout(timer)
  }
}
