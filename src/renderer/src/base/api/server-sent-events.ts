import { wakeWhileWaiting } from '../wake-while-waiting.ts'
import { EndlessAnswerError } from './answer-limit.ts'

/** One event of a stream; its name is the one in its last "event:" line. */
export interface ServerSentEvent {
  event?: string
  data: string
}

/** In characters. A large picture that a model has drawn takes a third of it. */
const LONGEST_EVENT = 64 * 1024 * 1024

/**
 * Cuts streamed text into events, however its pieces are cut. An event without data (a keep-alive comment,
 * a name alone) is no event here. Each piece is looked at once, whatever has gathered before it.
 */
export function createEventReader() {
  let line = ''
  let name: string | undefined
  let data: string[] = []
  /** How many characters are kept until the event ends. */
  let length = 0

  const endEvent = (): ServerSentEvent[] => {
    const event = { event: name, data: data.join('\n') }
    name = undefined
    data = []
    length = 0
    return event.data ? [event] : []
  }

  const endLine = (): ServerSentEvent[] => {
    const text = line.endsWith('\r') ? line.slice(0, -1) : line
    line = ''
    if (!text) return endEvent()
    // llama.cpp reports a failure in an "error:" line, which the format does not have.
    const failure = text.match(/^error: ?(\{.*)/)?.[1]
    if (failure) data.push(`{"error":${failure}}`)
    const field = text.match(/^(event|data): ?/)
    if (field?.[1] === 'event') name = text.slice(field[0].length)
    else if (field) data.push(text.slice(field[0].length))
    return []
  }

  return {
    read(piece: string): ServerSentEvent[] {
      const events: ServerSentEvent[] = []
      length += piece.length
      let start = 0
      for (let end = piece.indexOf('\n'); end >= 0; end = piece.indexOf('\n', start)) {
        line += piece.slice(start, end)
        start = end + 1
        events.push(...endLine())
      }
      line += piece.slice(start)
      if (length > LONGEST_EVENT) throw new EndlessAnswerError()
      return events
    },
    /** The last event counts even when the stream broke off before the blank line behind it. */
    end: (): ServerSentEvent[] => [...endLine(), ...endEvent()],
  }
}

/** How long to wait for more after the end of an answer: some servers keep the connection open. */
export const AFTERWORD_MS = 1000

/**
 * Passes the events on until they end, or until none has come for `longestSilence`; while that is undefined, it waits on.
 * Once the answer is whole, a broken connection is no failure: asking again would be paid again.
 */
export async function* untilSilent<Item>(
  events: AsyncIterable<Item>,
  longestSilence: () => number | undefined,
  isWhole: () => boolean,
): AsyncGenerator<Item, void> {
  try {
    for await (const event of wakeWhileWaiting(events, longestSilence)) {
      if (event === undefined) return
      yield event
    }
  } catch (error) {
    if (!isWhole()) throw error
  }
}
