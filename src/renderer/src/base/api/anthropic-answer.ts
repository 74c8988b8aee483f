/** Reads a streamed answer in the Anthropic Messages format: numbered blocks, each opened, filled and closed. */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import {
  countOf,
  countsAboveZero,
  type JsonObject,
  objectOf,
  parseArguments,
  parseObject,
  textOf,
} from './wire-json.ts'

interface OpenCall {
  id: string
  name: string
  args: string
}

export async function* readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader {
  /** By the index of their content block. */
  const calls = new Map<unknown, OpenCall>()
  const signatures = new Set<string>()
  const usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  let isBrokenOff = false

  for await (const { data } of events) {
    const event = parseObject(data) ?? {}
    switch (event.type) {
      case 'message_start':
        isBrokenOff = true
        Object.assign(usage, readInputUsage(objectOf(event.message)))
        yield { type: 'message_start' }
        break
      case 'content_block_start': {
        const block = objectOf(event.content_block)
        if (block.type === 'thinking') yield* readSignature(block, signatures)
        if (block.type !== 'tool_use') break
        const call = { id: textOf(block.id) ?? '', name: textOf(block.name) ?? '', args: '' }
        calls.set(event.index, call)
        yield { type: 'tool_call_start', toolCallId: call.id, toolName: call.name }
        break
      }
      case 'content_block_delta':
        clock.sawToken()
        yield* readDelta(objectOf(event.delta), calls.get(event.index), signatures)
        break
      case 'content_block_stop':
        yield* closeCall(event.index, calls)
        break
      case 'message_delta': {
        isBrokenOff = false
        for (const index of calls.keys()) yield* closeCall(index, calls)
        // Some vendors know the size of the input only now.
        Object.assign(usage, readInputUsage(event))
        usage.outputTokens = countOf(objectOf(event.usage).output_tokens)
        const stopReason = textOf(objectOf(event.delta).stop_reason)
        const timing = clock.read(usage.outputTokens)
        yield { type: 'message_end', ...(stopReason && { stopReason }), usage: { ...usage }, timing }
        break
      }
      case 'error': {
        isBrokenOff = false
        const { type, message } = objectOf(event.error)
        yield {
          type: 'error',
          error: { type: textOf(type) ?? 'api_error', message: textOf(message) ?? data },
        }
      }
    }
  }
  return { isBrokenOff }
}

function readInputUsage(holder: JsonObject): Partial<TokenUsage> {
  const usage = objectOf(holder.usage)
  return countsAboveZero({
    inputTokens: usage.input_tokens,
    cacheCreationTokens: usage.cache_creation_input_tokens,
    cacheReadTokens: usage.cache_read_input_tokens,
  })
}

function* readDelta(
  delta: JsonObject,
  call: OpenCall | undefined,
  signatures: Set<string>,
): Generator<StreamEvent> {
  const text = textOf(delta.text)
  const thinking = textOf(delta.thinking)
  const argumentsDelta = textOf(delta.partial_json)
  if (delta.type === 'text_delta' && text) yield { type: 'text_delta', text }
  else if (delta.type === 'thinking_delta' && thinking) yield { type: 'thinking_delta', thinking }
  else if (delta.type === 'signature_delta') yield* readSignature(delta, signatures)
  else if (delta.type === 'input_json_delta' && argumentsDelta !== undefined) {
    if (call) call.args += argumentsDelta
    yield { type: 'tool_call_delta', ...(call && { toolCallId: call.id }), argumentsDelta }
  }
}

/** The same one may come with the block's start and again behind its text. */
function* readSignature(holder: JsonObject, known: Set<string>): Generator<StreamEvent> {
  const signature = (textOf(holder.signature) || textOf(holder.encrypted_content))?.trim()
  if (!signature || known.has(signature)) return
  known.add(signature)
  yield {
    type: 'thinking_encrypted',
    thinkingEncryptedContent: signature,
    thinkingEncryptedProvider: 'anthropic',
  }
}

function* closeCall(index: unknown, calls: Map<unknown, OpenCall>): Generator<StreamEvent> {
  const call = calls.get(index)
  if (!call) return
  calls.delete(index)
  yield {
    type: 'tool_call_end',
    toolCallId: call.id,
    toolName: call.name,
    toolCallInput: parseArguments(call.args),
  }
}
