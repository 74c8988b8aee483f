/**
 * Finds a fault for which the real servers refuse a request with status 400, and with it every later request of the same
 * conversation. The scripted server refuses it too, so that a test notices.
 */
import { findToolFault, NAME } from './find-tool-fault.ts'
import { findUnknownField } from './find-unknown-field.ts'
import type { ReceivedRequest } from './script.ts'

type Json = Record<string, unknown>

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

/**
 * Returns the first fault only, or undefined. What holds for all formats is checked first, then
 * the order and pairing of the messages by the rules of the format.
 */
export function findFault({ body, format }: ReceivedRequest): string | undefined {
  const request = body as Json
  // A body that was no JSON arrives as a string and is refused here, before anything reads its
  // fields.
  if (typeof body !== 'object' || !request.model) return 'model: Field required'
  const fault = findUnknownField(request, format) ?? findToolFault(listOf(request.tools))
  if (fault) return fault
  if (format === 'anthropic') return findMessagesFault(request)
  return format === 'openai-chat' ? findChatFault(request) : findResponsesFault(request)
}

function findMessagesFault({ model, messages, tools }: Json): string | undefined {
  // `ids` grows over the whole conversation, so a repeated id is found however far apart the two
  // calls are. `calls` holds only those that still wait for a result.
  const ids = new Set<unknown>()
  let calls: unknown[] = []
  for (const [index, { role, content }] of listOf(messages).entries()) {
    const at = `messages.${index}`
    // A plain string counts as one text block. An empty string therefore passes the check for
    // empty content and is refused by the one for blank text.
    const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content)
    if (!index && role !== 'user') return 'messages: first message must use the "user" role'
    if (!blocks.length) return `${at}: all messages must have non-empty content`
    // The content of a `tool_result` is a list of blocks too, so its texts and images go through
    // the same checks.
    for (const block of blocks.flatMap((block) => [block, ...listOf(block.content)])) {
      if (block.type === 'text' && !String(block.text).trim())
        return `${at}: text must contain non-whitespace text`
      const source = block.source as Json | undefined
      if (source?.type === 'base64' && (!source.data || !IMAGE_TYPES.includes(String(source.media_type))))
        return `${at}: ${source.media_type} is not a supported image`
      if (source?.type === 'url' && !source.url) return `${at}: image without an address`
      // Only models with "claude" in their name are held to this; others that speak the same
      // format may send thinking without a signature. An empty signature counts as none.
      if (block.type === 'thinking' && !block.signature && /claude/.test(String(model)))
        return `${at}: thinking.signature: Field required`
      if (block.type === 'tool_use') {
        if (!tools && /claude/.test(String(model)))
          return 'Requests which include `tool_use` or `tool_result` blocks must define tools'
        if (ids.has(block.id)) return `${at}: tool_use ids must be unique`
        if (!NAME.test(String(block.id)) || !NAME.test(String(block.name)))
          return `${at}: tool_use id or name refused`
        ids.add(block.id)
      }
    }
    const results = blocks.filter(({ type }) => type === 'tool_result').map(({ tool_use_id }) => tool_use_id)
    // `calls` is still that of the messages before, so a result is accepted only after its call,
    // and only once.
    if (results.some((id) => !calls.includes(id))) return `${at}: unexpected tool_result`
    calls = calls.filter((id) => !results.includes(id))
    // Results may be spread over several user messages as long as each brings one. With calls a
    // and b open, a message with the result of a leaves b and passes; if the next one has no
    // result, or comes from the assistant, it is refused.
    if (calls.length && (role !== 'user' || !results.length))
      return `${at}: tool_use without tool_result: ${calls}`
    if (role === 'assistant') {
      if (blocks.at(-1)?.type === 'thinking') return `${at}: the final block cannot be thinking`
      // Nothing is lost by overwriting: an assistant message that comes while calls are open has
      // already been refused above.
      calls = blocks.filter(({ type }) => type === 'tool_use').map(({ id }) => id)
    }
  }
  // Open calls are reported first, as they are the more exact reason when the conversation ends
  // with the assistant's call.
  return calls.length ? `tool_use without tool_result: ${calls}` : endsWithUser(messages)
}

function findChatFault({ messages }: Json): string | undefined {
  let calls: unknown[] = []
  // System messages at the start are skipped, so the rule applies to the first real turn. A
  // conversation of system messages alone is refused as well.
  const first = listOf(messages).find(({ role }) => role !== 'system')
  if (first?.role !== 'user')
    return 'Conversation roles must alternate user/assistant, beginning with the user'
  for (const [index, message] of listOf(messages).entries()) {
    const at = `messages[${index}]`
    if (message.role === 'tool') {
      // The answered id is then taken off the list, so a second answer to the same call is refused
      // here.
      if (!calls.includes(message.tool_call_id)) return `${at}: a tool message must follow its tool_calls`
      calls = calls.filter((id) => id !== message.tool_call_id)
    } else if (calls.length) return `${at}: tool_calls without a tool message: ${calls}`
    if (message.role === 'assistant') {
      if (!message.content && !message.tool_calls) return `${at}: content or tool_calls must be set`
      // A message without `tool_calls` gives an empty list. Earlier calls cannot be open here,
      // since any message but a tool's would have been refused above.
      calls = listOf(message.tool_calls).map(({ id }) => id)
      if (calls.length > 128) return `${at}: tool_calls: array too long`
    }
    if (Array.isArray(message.content) && !message.content.length) return `${at}: content: empty array`
    const image = listOf(message.content).find(({ type }) => type === 'image_url')?.image_url as
      | Json
      | undefined
    if (image && isRefusedImage(image.url)) return `${at}: unsupported image`
  }
  return calls.length ? `tool_calls without a tool message: ${calls}` : endsWithUser(messages)
}

function findResponsesFault({ input }: Json): string | undefined {
  const items = listOf(input)
  // Calls and outputs are compared over the whole input by their `call_id`, not message by message
  // as in the other two formats.
  const idsOf = (type: string) => items.filter((item) => item.type === type).map(({ call_id }) => call_id)
  const [calls, outputs] = [idsOf('function_call'), idsOf('function_call_output')]
  if (calls.some((id) => !outputs.includes(id))) return `No tool output found for function call: ${calls}`
  if (outputs.some((id) => !calls.includes(id)))
    return `No tool call found for function call output: ${outputs}`
  for (const [index, item] of items.entries()) {
    const next = items[index + 1]
    // Reasoning has to be followed by something that the model itself made, such as its message or
    // a call. As the last item it has no `next` and is refused too.
    if (item.type === 'reasoning' && (!next || next.role === 'user' || next.type === 'function_call_output'))
      return `input[${index}]: reasoning without its required following item`
    const image = listOf(item.content).find(({ type }) => type === 'input_image')
    if (image && isRefusedImage(image.image_url)) return `input[${index}]: unsupported image`
  }
  // An output of a tool has no `role`, so an input that ends with one is accepted.
  return items.at(-1)?.role === 'assistant' ? 'the conversation must end with a user message' : undefined
}

/**
 * An empty or absent list is a fault as well, since the model would have nothing to answer.
 */
const endsWithUser = (messages: unknown) =>
  !listOf(messages).length || listOf(messages).at(-1)?.role === 'assistant'
    ? 'the conversation must end with a user message'
    : undefined

/**
 * Only data URLs are looked into: `data:image/png;base64,` passes, `data:image/svg+xml;base64,`
 * does not, and an ordinary web address is accepted as it is.
 */
const isRefusedImage = (url: unknown) =>
  !url ||
  (String(url).startsWith('data:') &&
    !IMAGE_TYPES.some((type) => String(url).startsWith(`data:${type};base64,`)))

/**
 * Anything but an array counts as empty, so that callers can go through absent fields and plain
 * strings without a check.
 */
const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : [])
