import type { Room } from '../../at-most.ts'
import { parseForeignJson } from '../../foreign-json.ts'
import { limitSilence } from '../../http/exchange.ts'
import { describeFailure } from '../../http/failure.ts'
import { readBody } from '../../http/read-body.ts'
import { findNextAddress } from '../../http/redirection.ts'
import { send } from '../../http/send.ts'
import { failure } from '../failure.ts'

interface MarketRequest {
  url: string
  headers?: Record<string, string>
  /** Is sent as JSON, in a POST request. */
  body?: object
  signal: AbortSignal
  /**
   * How long nothing may arrive. The whole answer may take longer, since a large one needs its time over a slow connection.
   */
  silenceMs?: number
  /** In bytes, or the room that the answer shares with others. */
  most?: number | Room
}

const LARGEST_BYTES = 50 * 1024 * 1024
const LONGEST_SILENCE_MS = 30_000
const MOST_REDIRECTS = 3

/** Follows a server that has moved something within itself; the keys of a request go to nobody else. */
export async function ask(request: MarketRequest) {
  const { url, headers, body, signal, silenceMs = LONGEST_SILENCE_MS, most = LARGEST_BYTES } = request
  const { limits, silence } = limitSilence(silenceMs, signal)
  let address = new URL(url)
  try {
    for (let redirects = 0; ; redirects++) {
      const answer = await send(
        {
          url: address.href,
          method: body ? 'POST' : 'GET',
          headers: {
            'User-Agent': 'Zenthari',
            Accept: 'application/json',
            ...(body && { 'Content-Type': 'application/json' }),
            ...headers,
          },
          ...(body && { body: JSON.stringify(body) }),
          useSystemProxy: true,
        },
        limits,
      )
      const { statusCode, headers: answered } = answer
      const next = statusCode >= 300 && statusCode < 400 && !body && findNextAddress(answered, address)
      if (!next) return { status: statusCode, body: await readBody(answer.body, most) }
      answer.body.on('error', () => undefined).destroy()
      if (next.origin !== address.origin)
        throw new Error(`${address.origin} points to another address, ${next.origin}.`)
      if (redirects === MOST_REDIRECTS)
        throw new Error('it points from one address to the next without an end')
      address = next
    }
  } catch (error) {
    signal.throwIfAborted()
    if (silence.aborted) throw failure('TIMEOUT', `${address.host} does not answer.`)
    if (Object(error).code === 'EFBIG')
      throw failure('TOO_LARGE', `${address.host}: ${describeFailure(error)}`)
    throw failure('UNREACHABLE', `${address.host} cannot be reached: ${describeFailure(error)}`)
  }
}

/** Free services limit how often they are asked. */
export const tooManyRequests = (host: string): Error =>
  failure('TOO_MANY_REQUESTS', `${host} takes no more requests for now. Try again later.`)

/** Whether the server is out of reach altogether, so that any other request would fail as well. */
export const isOutOfReach = (error: unknown): boolean =>
  ['NO_SERVER', 'TIMEOUT', 'UNREACHABLE'].includes(String(Object(error).code))

export function parseJson(body: Buffer, from: string): Record<string, unknown> {
  try {
    return Object(parseForeignJson(body.toString('utf8')))
  } catch {
    throw new Error(`${from} gave an answer that cannot be read.`)
  }
}

export const asText = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
export const asNumber = (value: unknown): number => Number(value) || 0
export const asList = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.map((item) => Object(item)) : []
