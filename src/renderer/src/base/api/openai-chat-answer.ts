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

export async function* readAnswer(
  events: AsyncIterable<ServerSentEvent>,
  clock: RequestClock,
  isOwnApi: boolean,
): AnswerReader {
  const calls = createCallReader()
  let outputTokens = 0
  let hasBegun = false
  let hasEnded = false
  const end = (usage?: TokenUsage, stopReason?: string): StreamEvent => ({
    type: 'message_end',
    ...(stopReason && { stopReason }),
    ...(usage && { usage }),
    timing: clock.read(outputTokens),
  })

  for await (const { data } of events) {
    if (data === '[DONE]') {
      hasEnded = true
      break
    }
    const chunk = parseObject(data)
    if (!chunk) continue
    const usage = readUsage(chunk.usage)
    if (usage) outputTokens = usage.outputTokens
    if (chunk.error) {
      hasEnded = true
      yield readError(chunk.error)
    }
    const [first] = listOf(chunk.choices)
    if (!first) {
      if (usage) yield end(usage)
      continue
    }
    hasBegun = true
    const choice = objectOf(first)
    const delta = objectOf(choice.delta)
    yield* readDelta(delta, clock)
    for (const entry of listOf(delta.tool_calls).map(objectOf)) {
      const { name, arguments: input } = objectOf(entry.function)
      const part = { id: entry.id, name, [isObject(input) ? 'wholeInput' : 'piece']: input }
      const index = countOf(entry.index)
      if (calls.isAnother(index, part)) yield* calls.end(index)
      yield* calls.add(index, part)
    }

    const reason = textOf(choice.finish_reason)
    if (!reason) continue
    hasEnded = true
    yield* calls.endAll()
    // OpenAI sends the usage in a chunk of its own behind this one; for others this is the last word.
    const isLast = usage !== undefined && !isOwnApi
    if (isLast || reason === 'stop') yield end(usage, reason)
    if (isLast) break
  }
  yield* calls.endAll()
  return { isBrokenOff: hasBegun && !hasEnded }
}

function* readDelta(delta: JsonObject, clock: RequestClock): Generator<StreamEvent> {
  const thinking = textOf(delta.reasoning_content)
  const text = textOf(delta.content)
  if (thinking || text) clock.sawToken()
  if (thinking) yield { type: 'thinking_delta', thinking }
  if (text) yield { type: 'text_delta', text }
}

function readUsage(given: unknown): TokenUsage | undefined {
  if (!given) return undefined
  const usage = objectOf(given)
  return {
    inputTokens: countOf(usage.prompt_tokens),
    outputTokens: countOf(usage.completion_tokens),
    ...countsAboveZero({ reasoningTokens: objectOf(usage.completion_tokens_details).reasoning_tokens }),
  }
}

/** Servers in front of others report a failure in the midst of an answer that had begun well. */
function readError(given: unknown): StreamEvent {
  const error = objectOf(given)
  const type = textOf(error.type) ?? 'api_error'
  return { type: 'error', error: { type, message: textOf(error.message) ?? JSON.stringify(given) } }
}
