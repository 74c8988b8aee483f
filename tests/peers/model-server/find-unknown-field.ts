/** Strict services refuse a field that they do not know. Here are all that any service of a format has. */
import type { ReceivedRequest, WireFormat } from './script.ts'

type Json = Record<string, unknown>

/**
 * A name counts as known if it is one of the words here, so a new field needs only a word more.
 */
const BODY: Record<WireFormat, string> = {
  anthropic:
    'model max_tokens messages system tools tool_choice stream thinking temperature reasoning_effort enable_thinking',
  'openai-chat':
    'model messages stream stream_options prompt_cache_key tools tool_choice temperature max_tokens max_completion_tokens reasoning_effort thinking enable_thinking',
  'openai-responses':
    'model input instructions stream store prompt_cache_key tools temperature max_output_tokens reasoning include',
}

/** The fields of a block or an item by its `type`, and of a message without one by its `role`. */
const PARTS: Record<string, string> = {
  system: 'role content',
  user: 'role content',
  assistant: 'role content reasoning_content reasoning_details tool_calls',
  tool: 'role content tool_call_id',
  function: 'id type function extra_content',
  text: 'type text cache_control',
  image: 'type source cache_control',
  image_url: 'type image_url',
  tool_use: 'type id name input cache_control',
  tool_result: 'type tool_use_id content cache_control',
  thinking: 'type thinking signature cache_control',
  redacted_thinking: 'type data cache_control',
  message: 'type role content phase',
  input_text: 'type text',
  input_image: 'type image_url',
  reasoning: 'type summary encrypted_content',
  function_call: 'type call_id name arguments status',
  function_call_output: 'type call_id output',
}

/**
 * Looks at the top level first, then at each message, item and block in order, and returns the
 * message for the first field that is not listed.
 */
export function findUnknownField(body: Json, format: ReceivedRequest['format']): string | undefined {
  // Without a format there is no list to compare with, so only the parts are checked then.
  const inBody = format && findOther(body, BODY[format])
  if (inBody) return `Unrecognized request argument supplied: ${inBody}`
  const entries = [body.messages, body.input].flatMap(listOf)
  for (const part of entries.flatMap(listParts)) {
    // The `type` goes before the `role`: an item with both is judged as a `message`, one with only
    // a role as `user` or `assistant`.
    const kind = String(part.type ?? part.role)
    // A kind that is not listed may have no field at all, so already its first one is refused: `{
    // type: 'audio' }` gives "audio.type".
    const unknown = findOther(part, PARTS[kind] ?? '')
    if (unknown) return `${kind}.${unknown}: Extra inputs are not permitted`
  }
  return undefined
}

/**
 * Gives the entry itself and then, at any depth, what its `content` and `tool_calls` hold, such as
 * an image in a `tool_result`. A `content` that is a string ends the descent. The input of a tool
 * is not entered, as its fields are free.
 */
const listParts = (entry: Json): Json[] => [
  entry,
  ...[entry.content, entry.tool_calls].flatMap(listOf).flatMap(listParts),
]

const findOther = (object: Json, known: string) =>
  Object.keys(object).find((name) => !known.split(' ').includes(name))

const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : [])
