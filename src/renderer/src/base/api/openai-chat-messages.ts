/** A conversation and its tools in the Chat Completions format. */
import { beginWith } from './half-answers.ts'
import {
  type ContentBlock,
  type ImageBlock,
  type TextBlock,
  type ToolUseBlock,
  textsOf,
  type UnifiedMessage,
} from './messages.ts'
import type { ToolDefinition } from './provider.ts'
import { USER_AND_MODEL } from './refusals.ts'
import { toSendableMessages, type WireRules } from './sendable-messages.ts'
import { normalizeToolSchema } from './tool-schema.ts'
import { writeJson } from './write-json.ts'

export interface ChatRules extends WireRules {
  /** OpenAI takes pictures from the user alone: those of a tool then follow in a message of their own. */
  refusesToolImages?: boolean
  /** Where the service wants a signature with each call, also with those that it has not signed itself. */
  signature?: 'extra_content' | 'reasoning_details'
}

/** Google's own word for a call without a signature. */
const NO_SIGNATURE = 'skip_thought_signature_validator'

/** OpenAI refuses a message with more, and with it every later request of the conversation. */
const CALLS_PER_MESSAGE = 128

export function formatMessages(
  messages: UnifiedMessage[],
  systemPrompt?: string,
  rules: ChatRules = {},
): object[] {
  const [first, ...others] = toSendableMessages(messages, { callsPerMessage: CALLS_PER_MESSAGE, ...rules })
  const knowsSystem = !rules.refusals?.wishes.has(USER_AND_MODEL)
  const sendable = first ? [knowsSystem ? first : beginWith(systemPrompt, first), ...others] : []
  const conversation = sendable.flatMap(({ role, content }): object[] => {
    if (typeof content === 'string') return [{ role, content }]
    if (role !== 'user') return [formatAnswer(content, rules)]
    return content.some(({ type }) => type === 'tool_result')
      ? formatResults(content, rules.refusesToolImages)
      : [{ role, content: formatParts(content) }]
  })
  return systemPrompt && knowsSystem
    ? [{ role: 'system', content: systemPrompt }, ...conversation]
    : conversation
}

export function formatTools(tools: ToolDefinition[]): object[] {
  return tools.map(({ name, description, inputSchema }) => ({
    type: 'function',
    function: { name, description, parameters: normalizeToolSchema(inputSchema) },
  }))
}

function formatAnswer(content: ContentBlock[], { signature }: ChatRules): object {
  const texts = textsOf(content)
  const reasoning = content.map((block) => (block.type === 'thinking' ? block.thinking : '')).join('')
  const calls = content.filter((block) => block.type === 'tool_use')
  const attached = Object.assign({}, ...calls.map((call) => call.attached?.answer))
  const signed =
    signature === 'reasoning_details' && calls.length && !attached.reasoning_details
      ? { reasoning_details: calls.map(signWithDetail) }
      : attached
  // Of several calls at once, only the first may have a signature.
  const lacksSignature = signature === 'extra_content' && !calls.some((call) => call.attached?.call)
  return {
    role: 'assistant',
    content: texts.length ? texts.join('\n\n') : null,
    // `reasoning_content` is left out beside `reasoning_details`, which hold the same text.
    ...(reasoning && !signed.reasoning_details && { reasoning_content: reasoning }),
    ...signed,
    ...(calls.length && { tool_calls: calls.map((call) => formatCall(call, lacksSignature)) }),
  }
}

const formatCall = ({ id, name, input, attached }: ToolUseBlock, lacksSignature: boolean) => ({
  id,
  type: 'function',
  function: { name, arguments: writeArguments(input) },
  ...(lacksSignature ? { extra_content: { google: { thought_signature: NO_SIGNATURE } } } : attached?.call),
})

const signWithDetail = ({ id }: ToolUseBlock, index: number) => ({
  type: 'reasoning.encrypted',
  data: NO_SIGNATURE,
  id,
  format: 'google-gemini-v1',
  index,
})

const writtenArguments = new WeakMap<object, string>()

/** The arguments of a call are written as JSON only once, since a run repeats them with each request. */
export function writeArguments(input: ToolUseBlock['input']): string {
  const text = writtenArguments.get(input) ?? writeJson(input)
  writtenArguments.set(input, text)
  return text
}

function formatResults(content: ContentBlock[], refusesImages = false): object[] {
  const results = content.filter((block) => block.type === 'tool_result')
  const images = results.flatMap(({ content }) =>
    typeof content === 'string' ? [] : content.filter((part) => part.type === 'image'),
  )
  const messages: object[] = results.map(({ toolUseId, content }) => ({
    role: 'tool',
    tool_call_id: toolUseId,
    content: typeof content === 'string' ? content : formatParts(content, refusesImages),
  }))
  if (refusesImages && images.length) messages.push({ role: 'user', content: formatParts(images) })
  return messages
}

function formatParts(blocks: ContentBlock[], imagesFollow = false): object[] {
  return blocks
    .filter((block): block is TextBlock | ImageBlock => block.type === 'text' || block.type === 'image')
    .map((block) => {
      if (block.type === 'text') return { type: 'text', text: block.text }
      if (imagesFollow) return { type: 'text', text: '[Image in the next message]' }
      return { type: 'image_url', image_url: { url: imageUrl(block) } }
    })
}

export function imageUrl({ source }: ImageBlock): string {
  return source.type === 'base64' ? `data:${source.mediaType};base64,${source.data}` : source.url
}
