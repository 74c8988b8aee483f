import type { ExchangeWords, HttpRequest } from '#shared/services/api-proxy.ts'
import { limitSilence } from '../../http/exchange.ts'
import { describeFailure, wordsOf } from '../../http/failure.ts'
import { readBody } from '../../http/read-body.ts'
import { tellRedirection } from '../../http/redirection.ts'
import { send } from '../../http/send.ts'

/** A hundred results with their texts have a tenth of this. */
const LARGEST_ANSWER = 20 * 1024 * 1024

/** Gives up after `timeout` milliseconds without a sign from the server, or when the caller does. */
export async function makeHttpRequest(
  request: HttpRequest,
  timeout: number,
  signal: AbortSignal,
): Promise<{ status: number; text: string }> {
  const { limits, silence } = limitSilence(timeout, signal)
  try {
    const response = await send(request, limits)
    const text = (await readBody(response.body, LARGEST_ANSWER)).toString()
    return { status: response.statusCode, text: tellRedirection(response, request.url) ?? text }
  } catch (error) {
    const [message, words]: [string, ExchangeWords] = silence.aborted
      ? [`Request timeout after ${timeout}ms`, { reason: 'timedOut' }]
      : [describeFailure(error), wordsOf(error)]
    throw Object.assign(new Error(message), { words })
  }
}
