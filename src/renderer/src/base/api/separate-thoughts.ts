/**
 * What a model thinks is no part of what it says, however it comes. Some write it into the answer, between think tags. Behind
 * many a server on the user's own machine the thought has begun already, and only its end is told: then all that was said so
 * far is taken back, and told anew as a thought.
 */
import type { APIProvider, StreamEvent } from './provider.ts'
import { findLoneEnd, findThoughtEnd, OPENING, stripClosingTag } from './think-tags.ts'

/** Whether the answers of a model begin within a thought; known once one has come to its end. */
const beginInThought = new Map<string, boolean>()

export function separateThoughts(provider: APIProvider): APIProvider {
  return {
    ...provider,
    async *sendMessage(messages, tools, config, signal) {
      const reader = createThoughtReader(beginInThought.get(config.model) ?? false)
      for await (const event of provider.sendMessage(messages, tools, config, signal)) {
        if (event.type === 'text_delta') yield* reader.read(event.text)
        else {
          yield* reader.pass(event)
          yield event
        }
      }
      const found = reader.hasBegunInThought()
      if (found !== undefined) beginInThought.set(config.model, found)
    },
  }
}

/** Its beginning, where a text breaks off: the rest may come with the next piece. */
const PART_OF_TAG = /<[\s/]*(t(h(i(n(k\s*)?)?)?)?)?$/i
const MAY_BE_TAG = /^\s*(<[\s/]*(t(h(i(n(k\s*)?)?)?)?)?)?$/i

const say = (text: string): StreamEvent[] => (text ? [{ type: 'text_delta', text }] : [])
const think = (thinking: string): StreamEvent[] => (thinking ? [{ type: 'thinking_delta', thinking }] : [])

function createThoughtReader(isExpected: boolean) {
  let state: 'beginning' | 'thinking' | 'saying' = isExpected ? 'thinking' : 'beginning'
  /** All that has come since the state began, and how much of it was handed on. */
  let text = ''
  let told = 0
  /** Nothing but text has come so far, and no thought: that one was open from the start can still turn out. */
  let isFirst = true
  let hasThought = false
  let begunInThought: boolean | undefined

  const enter = (next: typeof state) => {
    state = next
    text = ''
    told = 0
  }
  function* tell(end = text.length): Generator<StreamEvent> {
    const piece = text.slice(told, end)
    told = Math.max(told, end)
    yield* state === 'thinking' ? think(piece) : say(piece)
  }
  function* leaveThought(rest: string): Generator<StreamEvent> {
    hasThought = true
    enter('beginning')
    yield* read(rest)
  }
  function* begin(): Generator<StreamEvent> {
    const said = hasThought ? stripClosingTag(text).trimStart() : text
    enter(said ? 'saying' : 'beginning')
    if (said) yield* read(said)
  }

  function* read(piece: string): Generator<StreamEvent> {
    text += piece
    if (state === 'beginning') {
      const opening = OPENING.exec(text)?.[0]
      if (opening !== undefined) {
        const thought = text.slice(opening.length)
        isFirst = false
        enter('thinking')
        yield* read(thought)
      } else if (!MAY_BE_TAG.test(text)) yield* begin()
    } else if (state === 'thinking') {
      const end = findThoughtEnd(text, piece)
      yield* tell(end?.start ?? text.length - (PART_OF_TAG.exec(text)?.[0].length ?? 0))
      if (!end) return
      if (isFirst) begunInThought = true
      isFirst = false
      yield* leaveThought(text.slice(end.end))
    } else {
      yield* tell()
      const end = isFirst && !hasThought ? findLoneEnd(text, piece) : undefined
      if (!end) return
      const [thought, rest] = [text.slice(0, end.start), text.slice(end.end)]
      begunInThought = true
      isFirst = false
      yield { type: 'begun_anew' }
      yield* think(thought)
      yield* leaveThought(rest)
    }
  }

  return {
    read,
    /** Something else than text comes, or nothing more. */
    *pass({ type }: StreamEvent): Generator<StreamEvent> {
      if (type === 'request_debug' || type === 'left_out' || type === 'text_start') return
      if (state === 'thinking' && isFirst && text.trim()) {
        // This time it has not thought.
        const said = text
        yield { type: 'begun_anew' }
        enter('saying')
        text = said
      }
      if (state === 'beginning' && text.trim()) yield* begin()
      if (state !== 'beginning') yield* tell()
      if (type === 'message_end' && isFirst && text.trim()) begunInThought ??= false
      isFirst = false
      // Beside a thought of its own kind a model may leave the tag that has closed it.
      if (type.startsWith('thinking')) hasThought = true
      enter(type.startsWith('thinking') ? 'beginning' : 'saying')
    },
    hasBegunInThought: () => begunInThought,
  }
}
