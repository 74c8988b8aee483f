/**
 * What a model thinks is no part of what it says, however it comes. Some write it into the answer, between think tags. Many
 * servers on the user's own machine leave out the opening tag: once the closing one comes, what was passed on as the answer
 * is taken back, and passed on anew as a thought.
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

/** The beginning of a tag at the end of a text: the rest may come with the next piece. */
const PART_OF_TAG = /<[\s/]*(t(h(i(n(k\s*)?)?)?)?)?$/i
const MAY_BE_TAG = /^\s*(<[\s/]*(t(h(i(n(k\s*)?)?)?)?)?)?$/i

const say = (text: string): StreamEvent[] => (text ? [{ type: 'text_delta', text }] : [])
const think = (thinking: string): StreamEvent[] => (thinking ? [{ type: 'thinking_delta', thinking }] : [])

function createThoughtReader(isExpected: boolean) {
  let state: 'beginning' | 'thinking' | 'saying' = isExpected ? 'thinking' : 'beginning'
  /** All that has come since the state began, and how much of it was handed on. */
  let text = ''
  let told = 0
  /** Only text has come so far, and no thought: it can still turn out that a thought was open from the start. */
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
    /** Called before each event that is no text, such as a tool call or the end of the answer. */
    *pass({ type }: StreamEvent): Generator<StreamEvent> {
      if (type === 'request_debug' || type === 'left_out' || type === 'text_start') return
      if (state === 'thinking' && isFirst && text.trim()) {
        // The model has not thought this time, so what was told as a thought is its answer.
        const said = text
        yield { type: 'begun_anew' }
        enter('saying')
        text = said
      }
      if (state === 'beginning' && text.trim()) yield* begin()
      if (state !== 'beginning') yield* tell()
      if (type === 'message_end' && isFirst && text.trim()) begunInThought ??= false
      isFirst = false
      // When a thought came in a field of its own, its closing tag may still stand in the answer.
      if (type.startsWith('thinking')) hasThought = true
      enter(type.startsWith('thinking') ? 'beginning' : 'saying')
    },
    hasBegunInThought: () => begunInThought,
  }
}
