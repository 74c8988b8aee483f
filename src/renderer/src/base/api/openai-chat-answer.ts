/** Reads a streamed answer in the Chat Completions format. */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import { createCallReader } from './tool-calls.ts'
import {
  countOf,
  countsAboveZero,
  isObject,
  type JsonObject,
  listOf,
  objectOf,
  parseObject,
  textOf,
} from './wire-json.ts'

export async function* readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader {
  const calls = createCallReader()
  let usage: TokenUsage | undefined
  let stopReason: string | undefined
  let hasBegun = false
  let isDone = false

  for await (const { data } of events) {
    isDone = data === '[DONE]'
    if (isDone) break
    const chunk = parseObject(data)
    if (!chunk) continue
    // Some servers repeat it with every chunk, as it has grown.
    usage = readUsage(chunk.usage) ?? usage
    if (chunk.error) {
      yield readError(chunk.error)
      return undefined
    }
    const [choice] = listOf(chunk.choices)
    if (choice) {
      hasBegun = true
      yield* readDelta(objectOf(objectOf(choice).delta), calls, clock)
      stopReason = textOf(objectOf(choice).finish_reason) || stopReason
    }
    // It comes with the end or behind it, and some servers then keep the connection.
    if (stopReason && usage) break
  }
  yield* calls.endAll()
  return { isBrokenOff: hasBegun && !isDone && !stopReason, stopReason, usage }
}

function* readDelta(
  delta: JsonObject,
  calls: ReturnType<typeof createCallReader>,
  clock: RequestClock,
): Generator<StreamEvent> {
  // Servers give it one of these names, or both.
  const thinking = textOf(delta.reasoning_content) || textOf(delta.reasoning)
  const text = textOf(delta.content) || textOf(delta.refusal)
  if (thinking || text) clock.sawToken()
  if (thinking) yield { type: 'thinking_delta', thinking }
  if (text) yield { type: 'text_delta', text }
  for (const entry of listOf(delta.tool_calls).map(objectOf)) {
    const { name, arguments: input } = objectOf(entry.function)
    const part = { id: entry.id, name, [isObject(input) ? 'wholeInput' : 'piece']: input }
    const index = countOf(entry.index)
    if (calls.isAnother(index, part)) yield* calls.end(index)
    yield* calls.add(index, part)
  }
}

/** What came from the cache is a part of the prompt here. Each of the names for it is that of another service. */
function readUsage(given: unknown): TokenUsage | undefined {
  const usage = objectOf(given)
  const inputTokens = countOf(usage.prompt_tokens)
  const outputTokens = countOf(usage.completion_tokens)
  if (!inputTokens && !outputTokens) return undefined
  const { cached_tokens } = objectOf(usage.prompt_tokens_details)
  return {
    inputTokens,
    outputTokens,
    contextTokens: inputTokens,
    ...countsAboveZero({
      cacheReadTokens: cached_tokens ?? usage.prompt_cache_hit_tokens ?? usage.cached_tokens,
      reasoningTokens: objectOf(usage.completion_tokens_details).reasoning_tokens,
    }),
  }
}

/** Servers in front of others report a failure in the midst of an answer that had begun well. */
function readError(given: unknown): StreamEvent {
  const error = objectOf(given)
  const type = textOf(error.type) ?? 'api_error'
  return { type: 'error', error: { type, message: textOf(error.message) ?? JSON.stringify(given) } }
}
