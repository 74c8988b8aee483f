/** Reads a streamed answer in the Anthropic Messages format: numbered blocks, each opened, filled and closed. */
import type { TokenUsage } from './messages.ts'
import type { AnswerReader } from './model-request.ts'
import type { StreamEvent } from './provider.ts'
import { AFTERWORD_MS, type ServerSentEvent, untilSilent } from './server-sent-events.ts'
import type { RequestClock } from './timing.ts'
import { createCallReader } from './tool-calls.ts'
import { countsAboveZero, type JsonObject, objectOf, parseObject, readError, textOf } from './wire-json.ts'

export async function* readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader {
  /** By the index of their content block. */
  let calls = createCallReader()
  /** Belongs to the thought that is being read; it may come with the block's start, behind its text, or twice. */
  let signature = ''
  function* endThought(): Generator<StreamEvent> {
    if (signature) yield seal(signature)
    signature = ''
  }
  const usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  let hasBegun = false
  let hasEnded = false
  let stopReason: string | undefined
  let explanation: string | undefined

  const isWhole = () => Boolean(stopReason)
  const longestSilence = () => (isWhole() ? AFTERWORD_MS : undefined)

  for await (const { data } of untilSilent(events, longestSilence, isWhole)) {
    const event = parseObject(data) ?? {}
    switch (event.type) {
      case 'message_start':
        // A second start: a gateway has lost its server and asked another one.
        if (hasBegun) {
          calls = createCallReader()
          signature = ''
          yield { type: 'begun_anew' }
        }
        hasBegun = true
        Object.assign(usage, readUsage(objectOf(event.message)))
        break
      case 'content_block_start': {
        yield* endThought()
        const block = objectOf(event.content_block)
        const { id, name, input } = block
        signature = readSignature(block)
        if (block.type === 'redacted_thinking') yield seal(textOf(block.data) ?? '', { isHidden: true })
        else if (block.type === 'tool_use') yield* calls.add(event.index, { id, name, wholeInput: input })
        // The event that opens a block may already hold its first words.
        else yield* readDelta({ ...block, type: `${block.type}_delta` })
        break
      }
      case 'content_block_delta': {
        clock.sawToken()
        const delta = objectOf(event.delta)
        // Input for a call that is not open belongs to a tool that the service runs itself.
        if (delta.type !== 'input_json_delta') yield* readDelta(delta)
        else if (calls.isOpen(event.index)) yield* calls.add(event.index, { piece: delta.partial_json })
        signature = readSignature(delta) || signature
        break
      }
      case 'content_block_stop':
        yield* endThought()
        yield* calls.end(event.index)
        break
      case 'message_delta':
        hasEnded = true
        // Some vendors tell the size of the input only with this event.
        Object.assign(usage, readUsage(event))
        stopReason = textOf(objectOf(event.delta).stop_reason) ?? stopReason
        explanation = textOf(objectOf(objectOf(event.delta).stop_details).explanation) ?? explanation
        break
      case 'error':
        yield { type: 'error', error: readError(event.error ?? event) }
        return undefined
    }
    if (event.type === 'message_stop') break
  }
  yield* endThought()
  yield* calls.endAll()
  return { isBrokenOff: hasBegun && !hasEnded, stopReason, explanation, usage: withCache(usage) }
}

/**
 * This format counts cached tokens beside the input. In the other formats they are a part of it, as they are from here on.
 */
function withCache(usage: TokenUsage): TokenUsage {
  const { cacheReadTokens = 0, cacheCreationTokens = 0 } = usage
  const inputTokens = usage.inputTokens + cacheReadTokens
  return { ...usage, inputTokens, contextTokens: inputTokens + cacheCreationTokens }
}

function readUsage(holder: JsonObject): Partial<TokenUsage> {
  const usage = objectOf(holder.usage)
  return countsAboveZero({
    inputTokens: usage.input_tokens,
    outputTokens: usage.output_tokens,
    cacheCreationTokens: usage.cache_creation_input_tokens,
    cacheReadTokens: usage.cache_read_input_tokens,
  })
}

function* readDelta(delta: JsonObject): Generator<StreamEvent> {
  const text = textOf(delta.text)
  const thinking = textOf(delta.thinking)
  if (delta.type === 'text_delta' && text) yield { type: 'text_delta', text }
  else if (delta.type === 'thinking_delta' && thinking) yield { type: 'thinking_delta', thinking }
}

const readSignature = (holder: JsonObject) =>
  textOf(holder.signature) || textOf(holder.encrypted_content) || ''

const seal = (encryptedContent: string, hidden?: { isHidden: boolean }): StreamEvent => ({
  type: 'thinking_sealed',
  seal: { encryptedContent, encryptedContentProvider: 'anthropic', ...hidden },
})
