/**
 * Reads a streamed answer in the Responses format. Its parts may come piece by piece, with their item's end, with the whole
 * response, or with all three: they are passed on once.
 */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import { createCallReader } from './tool-calls.ts'
import {
  countOf,
  countsAboveZero,
  type JsonObject,
  joinTexts,
  listOf,
  objectOf,
  parseObject,
  readError,
  textOf,
} from './wire-json.ts'

export async function* readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader {
  const reasoning = createReasoningReader(clock)
  const calls = createCallReader()
  let place: unknown
  /**
   * Answers a key that all events of one item share. Some servers name it only in the first event, and some give the item
   * another id in each.
   */
  const placeOf = ({ output_index, item_id, item }: JsonObject) => {
    place = output_index ?? item_id ?? objectOf(item).id ?? place
    return place
  }
  let hasBegun = false
  let hasSaid = false
  /** Begins a text of its own, so that one message does not run into the next. */
  function* beginMessage(message: JsonObject): Generator<StreamEvent> {
    const phase = textOf(message.phase)
    if (hasSaid || phase) yield { type: 'text_start', ...(phase && { phase }) }
  }
  function* say(text: string | undefined): Generator<StreamEvent> {
    if (text) yield { type: 'text_delta', text }
    hasSaid = true
  }

  for await (const { event: name, data } of events) {
    const event = parseObject(data)
    if (!event) continue
    hasBegun = true
    const item = objectOf(event.item)
    // Some gateways name each event "message", so `type` comes first.
    switch (event.type ?? name) {
      case 'response.output_text.delta':
      case 'response.refusal.delta':
        clock.sawToken()
        yield* say(textOf(event.delta))
        break
      case 'response.reasoning_summary_part.added':
        // Each part of a summary begins with a heading, which needs a line of its own.
        if (countOf(event.summary_index)) yield* reasoning.say('\n\n')
        break
      case 'response.reasoning_summary_text.delta':
      case 'response.reasoning_text.delta':
        clock.sawToken()
        yield* reasoning.say(event.delta)
        break
      case 'response.reasoning_summary_text.done':
        clock.sawToken()
        yield* reasoning.repeat(event.text || event.delta || joinTexts(event.summary))
        break
      case 'response.output_item.added':
        if (item.type === 'message') yield* beginMessage(item)
        if (item.type === 'function_call') yield* calls.add(placeOf(event), partOf(item))
        break
      case 'response.output_item.done':
        clock.sawToken()
        yield* reasoning.end(item, event.output_index)
        if (item.type === 'function_call') {
          yield* calls.add(placeOf(event), partOf(item))
          yield* calls.end(placeOf(event))
        }
        break
      case 'response.function_call_arguments.delta':
        yield* calls.add(placeOf(event), { piece: event.delta })
        break
      case 'response.function_call_arguments.done':
        yield* calls.add(placeOf(event), partOf(event))
        break
      // OpenAI's sockets and some gateways call the last event `response.done`.
      case 'response.done':
      case 'response.completed':
      case 'response.incomplete': {
        const response = objectOf(event.response)
        const hasStreamed = hasSaid
        yield* calls.endAll()
        for (const [index, output] of listOf(response.output).map(objectOf).entries()) {
          yield* reasoning.end(output, index)
          if (output.type === 'message' && !hasStreamed) {
            yield* beginMessage(output)
            yield* say(joinTexts(output.content))
          }
          if (output.type !== 'function_call' || calls.knows(output.call_id)) continue
          yield* calls.add(output, partOf(output))
          yield* calls.end(output)
        }
        const usage = response.usage ? readUsage(objectOf(response.usage)) : undefined
        const stopReason = textOf(objectOf(response.incomplete_details).reason)
        return { isBrokenOff: false, stopReason, usage }
      }
      case 'response.failed':
      case 'error':
        yield { type: 'error', error: readError(objectOf(event.response).error ?? event.error ?? event) }
        return undefined
    }
  }
  yield* calls.endAll()
  return { isBrokenOff: hasBegun, stopReason: undefined, usage: undefined }
}

const partOf = ({ call_id: id, name, arguments: wholeInput }: JsonObject) => ({ id, name, wholeInput })

/** Thoughts come one after another, each as an item that is sealed at its end. */
function createReasoningReader(clock: RequestClock) {
  const ended = new Set<unknown>()
  let hasText = false
  let gap = ''

  function* say(value: unknown): Generator<StreamEvent> {
    const text = textOf(value)
    if (!text) return
    clock.sawToken()
    yield { type: 'thinking_delta', thinking: gap + text }
    hasText = true
    gap = ''
  }
  /** Says a whole text, unless it has already come in pieces. */
  function* repeat(value: unknown): Generator<StreamEvent> {
    if (!hasText) yield* say(value)
  }

  return {
    say,
    repeat,
    /** `place` is the index of the item in the response. With some servers, its id differs from event to event. */
    *end(item: JsonObject, place: unknown): Generator<StreamEvent> {
      const encryptedContent =
        textOf(item.encrypted_content) || textOf(objectOf(item.reasoning).encrypted_content)
      const summary = joinTexts(item.summary) || joinTexts(objectOf(item.reasoning).summary)
      const names = [place, item.id, encryptedContent].filter((name) => name !== undefined)
      const isKnown = names.some((name) => ended.has(name))
      for (const name of names) ended.add(name)
      if (isKnown) return
      yield* repeat(summary)
      if (encryptedContent) {
        const seal = { encryptedContent, encryptedContentProvider: 'openai-responses' as const }
        yield { type: 'thinking_sealed', seal }
      }
      // Without a seal between them, two thoughts share one text, so a blank line keeps them apart.
      else if (hasText) gap = '\n\n'
      hasText = false
    },
  }
}

function readUsage(usage: JsonObject): TokenUsage {
  const inputTokens = countOf(usage.input_tokens)
  return {
    inputTokens,
    outputTokens: countOf(usage.output_tokens),
    contextTokens: inputTokens,
    ...countsAboveZero({
      cacheReadTokens: objectOf(usage.input_tokens_details).cached_tokens,
      reasoningTokens: objectOf(usage.output_tokens_details).reasoning_tokens,
    }),
  }
}
