/** Reads a streamed answer in the Chat Completions format. */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import { AFTERWORD_MS, type ServerSentEvent, untilSilent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import { createCallReader } from './tool-calls.ts'
import {
  countOf,
  countsAboveZero,
  isObject,
  type JsonObject,
  joinTexts,
  listOf,
  objectOf,
  parseObject,
  readError,
  textOf,
} from './wire-json.ts'

/** How long more may follow a piece that is called the last: some servers call every piece so. */
const MAY_GO_ON_MS = 15_000

export async function* readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader {
  const calls = createCallReader()
  const details = createDetailReader()
  let usage: TokenUsage | undefined
  let stopReason: string | undefined
  let hasBegun = false
  let isDone = false
  /** Whether the latest chunk held a part of the answer. */
  let hasSaid = false
  const longestSilence = () => {
    if (!stopReason) return undefined
    return hasSaid || !usage ? MAY_GO_ON_MS : AFTERWORD_MS
  }
  const isWhole = () => stopReason !== undefined && !hasSaid

  for await (const { event, data } of untilSilent(events, longestSilence, isWhole)) {
    isDone = data === '[DONE]'
    if (isDone) break
    const chunk = parseObject(data)
    if (!chunk) continue
    // Some servers repeat the usage with every chunk, as it has grown.
    const counted = readUsage(chunk.usage)
    if (counted) usage = { ...usage, ...counted }
    // Some servers tell a failure only by the event's name or by `object`, and end their answer as any other.
    const isFailure = event === 'error' || chunk.object === 'error'
    if ((chunk.error || isFailure) && !stopReason) {
      yield { type: 'error', error: readError(chunk.error || chunk) }
      return undefined
    }
    const choice = objectOf(listOf(chunk.choices)[0])
    if (!choice.delta && !choice.finish_reason) continue
    hasBegun = true
    const delta = objectOf(choice.delta)
    const thought = details.add(delta.reasoning_details)
    const said = [...readDelta(delta, thought)]
    if (said.length) clock.sawToken()
    yield* said
    hasSaid = said.length > 0 || listOf(delta.tool_calls).length > 0
    yield* readCalls(delta, calls)
    stopReason = textOf(choice.finish_reason) || stopReason
  }
  yield* details.attachTo(calls.endAll())
  return { isBrokenOff: hasBegun && !isDone && !stopReason, stopReason, usage }
}

function* readDelta(delta: JsonObject, detailed: string): Generator<StreamEvent> {
  // Servers give the thoughts one of these names, or several.
  const thinking = textOf(delta.reasoning_content) || textOf(delta.reasoning) || detailed
  if (thinking) yield { type: 'thinking_delta', thinking }
  // Mistral's thinking models answer in parts, of which some are thoughts.
  const parts = Array.isArray(delta.content) ? delta.content.map(objectOf) : [{ text: delta.content }]
  for (const part of parts) {
    const thinking = joinTexts(part.thinking)
    const text = textOf(part.text)
    if (thinking) yield { type: 'thinking_delta', thinking }
    if (text) yield { type: 'text_delta', text }
  }
  const refusal = textOf(delta.refusal)
  if (refusal) yield { type: 'text_delta', text: refusal }
}

function* readCalls(delta: JsonObject, calls: ReturnType<typeof createCallReader>): Generator<StreamEvent> {
  for (const entry of listOf(delta.tool_calls).map(objectOf)) {
    const { name, arguments: input } = objectOf(entry.function)
    const { id, extra_content } = entry
    const part = {
      id,
      name,
      [isObject(input) ? 'wholeInput' : 'piece']: input,
      attached: isObject(extra_content) ? { extra_content } : undefined,
    }
    const index = countOf(entry.index)
    if (calls.isAnother(index, part)) yield* calls.end(index)
    yield* calls.add(index, part)
  }
}

/**
 * Reads `reasoning_details`, in which some services tell their thoughts in pieces: a text with its signature at the end, or
 * a sealed one. The service wants them back whole, with the calls that they have led to.
 */
function createDetailReader() {
  const details: JsonObject[] = []
  return {
    /** Answers what can be read of the thoughts. */
    add(given: unknown): string {
      const added = listOf(given).map(objectOf)
      for (const detail of added) {
        const last = details.at(-1)
        const isSame = last && last.type === detail.type && last.index === detail.index && !('data' in detail)
        if (isSame) details[details.length - 1] = joinDetails(last, detail)
        else details.push(detail)
      }
      return added.map(({ text, summary }) => textOf(text) ?? textOf(summary) ?? '').join('')
    },
    *attachTo(events: Iterable<StreamEvent>): Generator<StreamEvent> {
      let isAttached = !details.length
      for (const event of events) {
        if (isAttached || event.type !== 'tool_call_end') yield event
        else {
          isAttached = true
          yield { ...event, attached: { ...event.attached, answer: { reasoning_details: details } } }
        }
      }
    },
  }
}

function joinDetails(first: JsonObject, second: JsonObject): JsonObject {
  const joined = { ...first }
  for (const [name, value] of Object.entries(second)) {
    const isText = name === 'text' || name === 'summary'
    joined[name] = isText ? `${textOf(first[name]) ?? ''}${textOf(value) ?? ''}` : value || first[name]
  }
  return joined
}

/** In this format, cached tokens are a part of the prompt. The field that counts them has another name with each service. */
function readUsage(given: unknown): TokenUsage | undefined {
  const usage = objectOf(given)
  const inputTokens = countOf(usage.prompt_tokens)
  const reasoningTokens = countOf(objectOf(usage.completion_tokens_details).reasoning_tokens)
  const written = countOf(usage.completion_tokens)
  // Some services count the thoughts beside the answer, which only `total_tokens` shows.
  const isBeside = inputTokens + written + reasoningTokens === countOf(usage.total_tokens)
  const outputTokens = written + (isBeside ? reasoningTokens : 0)
  if (!inputTokens && !outputTokens) return undefined
  const { cached_tokens } = objectOf(usage.prompt_tokens_details)
  return {
    inputTokens,
    outputTokens,
    contextTokens: inputTokens,
    ...countsAboveZero({
      cacheReadTokens: cached_tokens ?? usage.prompt_cache_hit_tokens ?? usage.cached_tokens,
      reasoningTokens,
    }),
  }
}
