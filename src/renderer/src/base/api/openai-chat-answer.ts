/** Reads a streamed answer in the Chat Completions format. */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import {
  countOf,
  countsAboveZero,
  type JsonObject,
  listOf,
  objectOf,
  parseArguments,
  parseObject,
  textOf,
} from './wire-json.ts'

interface OpenCall {
  index: number
  id: string
  name: string
  args: string
}

export async function* readAnswer(
  events: AsyncIterable<ServerSentEvent>,
  clock: RequestClock,
  isOwnApi: boolean,
): AnswerReader {
  const calls: OpenCall[] = []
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
    yield* readDelta(objectOf(choice.delta), calls, clock)

    const reason = textOf(choice.finish_reason)
    if (!reason) continue
    hasEnded = true
    yield* closeCalls(calls)
    // OpenAI sends the usage in a chunk of its own behind this one; for others this is the last word.
    const isLast = usage !== undefined && !isOwnApi
    if (isLast || reason === 'stop') yield end(usage, reason)
    if (isLast) break
  }
  yield* closeCalls(calls)
  return { isBrokenOff: hasBegun && !hasEnded }
}

function* readDelta(delta: JsonObject, calls: OpenCall[], clock: RequestClock): Generator<StreamEvent> {
  const thinking = textOf(delta.reasoning_content)
  const text = textOf(delta.content)
  if (thinking || text) clock.sawToken()
  if (thinking) yield { type: 'thinking_delta', thinking }
  if (text) yield { type: 'text_delta', text }

  for (const entry of listOf(delta.tool_calls).map(objectOf)) {
    const index = countOf(entry.index)
    const called = objectOf(entry.function)
    const [id, name] = [textOf(entry.id) ?? '', textOf(called.name) ?? '']
    let call = calls.findLast((open) => open.index === index)
    // Some vendors number all calls of an answer alike, and some give a call a new id with every piece.
    const isAnother = call?.id && id && id !== call.id && name
    if (!call || isAnother) {
      call = { index, id: '', name: '', args: '' }
      calls.push(call)
    }
    call.name ||= name
    if (!call.id && id) {
      call.id = id
      yield { type: 'tool_call_start', toolCallId: call.id, toolName: call.name }
    }
    const piece = textOf(called.arguments)
    if (piece) {
      call.args += piece
      yield { type: 'tool_call_delta', ...(call.id && { toolCallId: call.id }), argumentsDelta: piece }
    }
  }
}

function* closeCalls(calls: OpenCall[]): Generator<StreamEvent> {
  for (const { id, name, args } of calls.splice(0)) {
    if (id)
      yield { type: 'tool_call_end', toolCallId: id, toolName: name, toolCallInput: parseArguments(args) }
  }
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
