import type { Readable } from 'node:stream'
import { limitSilence } from '../http/exchange.ts'
import { describeFailure } from '../http/failure.ts'
import { send } from '../http/send.ts'
import { failure } from './failure.ts'

/** Without this limit, a computer that slept or lost its network would wait for ever. */
const LONGEST_SILENCE_MS = 30_000

/** One file of a server, piece by piece as it arrives; nothing when the server has no such file. */
export async function receive(
  url: URL,
  longestSilence = LONGEST_SILENCE_MS,
): Promise<AsyncIterable<Buffer> | undefined> {
  if (url.protocol !== 'https:' && !isThisMachine(url))
    throw failure('UNSAFE', `Updates come over https only, and not from ${url.origin}.`)
  const { limits, silence } = limitSilence(longestSilence)
  const explain = (error: unknown) =>
    failure(
      'UNREACHABLE',
      silence.aborted
        ? `The server has sent nothing for ${Math.round(longestSilence / 1000)} seconds.`
        : describeFailure(error),
    )
  const request = { url: url.href, method: 'GET', headers: { 'User-Agent': 'Zenthari' } }
  const { statusCode, body } = await send({ ...request, useSystemProxy: true }, limits).catch((error) => {
    throw explain(error)
  })
  // A body that is thrown away ends with a failure, which nobody else listens for.
  body.on('error', () => undefined)
  if (statusCode === 200) return piecesOf(body, explain)
  body.destroy()
  if (statusCode === 404) return undefined
  // Redirects are refused: whoever can set one up need not be the one who publishes the releases.
  if (statusCode >= 300 && statusCode < 400)
    throw failure('UNSAFE', 'The server points to another address. Nothing is installed from there.')
  throw failure('UNREACHABLE', `The server answered with status ${statusCode}.`)
}

/**
 * Passes the pieces on. Only a failure of the server is explained as such, not one where a piece is used, as on a full disk.
 */
async function* piecesOf(body: Readable, explain: (error: unknown) => Error): AsyncGenerator<Buffer> {
  try {
    yield* body
  } catch (error) {
    throw explain(error)
  }
}

const isThisMachine = ({ protocol, hostname }: URL) =>
  protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
