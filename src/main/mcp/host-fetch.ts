import { Readable } from 'node:stream'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'
import { MOST_ROOM, roomOf } from '../foreign-json.ts'
import { describeFailure, wordsOf } from '../http/failure.ts'
import { readBody } from '../http/read-body.ts'
import { send } from '../http/send.ts'
import { fitAnswer } from './fit-message.ts'
import { LONGEST_MESSAGE, TOO_LARGE } from './stdio-transport.ts'

/** Answers with these statuses have no body, or none that anybody reads. */
const WITHOUT_BODY = [202, 204, 205, 301, 302, 303, 304, 307, 308]
const LONGEST_UNREAD = 64 * 1024

/** `fetch` by the host's own road: with the system's proxy and certificates, and no limit on a silent stream. */
export const hostFetch: FetchLike = async (url, init = {}) => {
  const request = {
    url: String(url),
    method: init.method ?? 'GET',
    headers: Object.fromEntries(new Headers(init.headers)),
    ...(typeof init.body === 'string' && { body: init.body }),
    useSystemProxy: true,
  }
  const signal = init.signal ?? new AbortController().signal
  const limits = { signal, silenceMs: 0, onSilence: () => undefined }
  const { statusCode, headers, body } = await send(request, limits).catch((error) => {
    if (signal.aborted) throw error
    throw Object.assign(new Error(describeFailure(error)), { code: error.code, words: wordsOf(error) })
  })
  const given = Object.entries(headers).flatMap(([name, value]) =>
    [value ?? []].flat().map((single): [string, string] => [name, single]),
  )
  if (WITHOUT_BODY.includes(statusCode)) {
    // The connection can be used again once the whole body has come, unless that has no end.
    void readBody(body, LONGEST_UNREAD).catch(() => undefined)
    return new Response(null, { status: statusCode, headers: given })
  }
  const isStream = headers['content-type']?.startsWith('text/event-stream')
  const read = isStream ? answerAtLast(takeLines(takeEvents(body)), request.body) : takeMessage(body)
  // Whoever turns away before the first piece would else leave the connection open.
  const answer = Readable.from(read).on('close', () => body.on('error', () => undefined).destroy())
  return new Response(Readable.toWeb(answer) as ReadableStream, { status: statusCode, headers: given })
}

/** Counts what has come of one message, in bytes and in memory: the library will parse all of it. */
class MessageSize {
  #length = 0
  #room = 0

  add(piece: Buffer): void {
    this.#length += piece.length
    this.#room += roomOf(piece)
    if (this.#length > LONGEST_MESSAGE || this.#room > MOST_ROOM) throw new Error(TOO_LARGE)
  }
}

async function* takeMessage(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  const size = new MessageSize()
  const taken: Buffer[] = []
  for await (const piece of pieces) {
    size.add(piece)
    taken.push(piece)
  }
  yield fitAnswer(Buffer.concat(taken))
}

/** Gives whole lines, as `fitAnswer` needs them. */
async function* takeLines(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let begun: Buffer[] = []
  for await (const piece of pieces) {
    const end = Math.max(piece.lastIndexOf('\n'), piece.lastIndexOf('\r')) + 1
    if (end) {
      yield fitAnswer(Buffer.concat([...begun, piece.subarray(0, end)]))
      begun = []
    }
    begun.push(piece.subarray(end))
  }
  yield Buffer.concat(begun)
}

/** An empty line, in each way in which lines may end. */
const EVENT_ENDS = ['\n\n', '\r\r', '\n\r\n']

/** The library reads on without a break, and thousands of small events would hold up the host. */
const READ_AT_ONCE = 8192

/** A stream may go on for days, but none of its events. */
async function* takeEvents(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let size = new MessageSize()
  let last = Buffer.alloc(0)
  for await (const piece of pieces) {
    const joined = Buffer.concat([last, piece])
    const end = Math.max(...EVENT_ENDS.map((end) => joined.lastIndexOf(end)))
    if (end >= 0) size = new MessageSize()
    size.add(end < 0 ? piece : joined.subarray(end))
    last = joined.subarray(-2)
    for (let from = 0; from < piece.length; from += READ_AT_ONCE) {
      yield piece.subarray(from, from + READ_AT_ONCE)
      await nextTurn()
    }
  }
}

const CLOSED = 'The server closed the connection before it had answered'

/**
 * The library waits on when a stream ends without the answer to the request that has opened it. A failure behind its last
 * event ends the wait; where the answer has come, nobody looks at it any more. With ids, a stream can be taken up again.
 */
async function* answerAtLast(pieces: AsyncIterable<Buffer>, asked = ''): AsyncGenerator<Buffer> {
  const { id } = JSON.parse(asked || '{}')
  let message = CLOSED
  let line = ''
  let hasIds = false
  try {
    for await (const piece of pieces) {
      const text = line + piece.toString('latin1')
      hasIds ||= /(^|[\r\n])id:/.test(text)
      line = text.slice(-3)
      yield piece
    }
    if (hasIds) return
  } catch (error) {
    if (hasIds || !asked) throw error
    message = describeFailure(error)
  }
  if (!asked || id === undefined) return
  const failure = { jsonrpc: '2.0', id, error: { code: -32000, message } }
  yield Buffer.from(`\n\ndata: ${JSON.stringify(failure)}\n\n`)
}
