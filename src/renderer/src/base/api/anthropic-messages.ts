/** A conversation and its tools in the Anthropic Messages format. */
import type { ContentBlock, ThinkingBlock, UnifiedMessage } from './messages.ts'
import type { ToolDefinition } from './provider.ts'
import { toSendableMessages, type WireRules } from './sendable-messages.ts'
import { normalizeToolSchema } from './tool-schema.ts'

export interface AnthropicMessage {
  role: string
  content: string | object[]
}

/**
 * Works in two steps: `toSendableMessages` prepares the conversation under the rules given here,
 * then `formatBlock` turns each remaining block into its wire form. Content that is a plain string
 * passes through as it is.
 */
export function formatMessages(
  messages: UnifiedMessage[],
  { needsSignature, ...rules }: Pick<WireRules, 'to' | 'refusals'> & { needsSignature: boolean },
): AnthropicMessage[] {
  const sendable = toSendableMessages(messages, {
    ...rules,
    // Where signatures are needed, a thought without a usable one does not qualify. Otherwise each
    // thought does, so `formatBlock` must cope with a missing signature.
    takesThinking: (block) => !needsSignature || signatureOf(block) !== undefined,
    // An id such as "call.1:a" becomes "call_1_a", and at most 64 characters stay. The same id
    // gives the same result each time, which a call and its result need to stay paired.
    toolCallId: (id) => id.replace(/[^\w-]/g, '_').slice(0, 64),
  })
  return sendable.map(({ role, content }) => ({
    role,
    content: typeof content === 'string' ? content : content.map(formatBlock),
  }))
}

export function formatTools(tools: ToolDefinition[]): object[] {
  return tools.map(({ name, description, inputSchema }) => ({
    name,
    description,
    input_schema: normalizeToolSchema(inputSchema),
  }))
}

function formatBlock(block: ContentBlock): object {
  switch (block.type) {
    case 'text':
      return { type: 'text', text: block.text }
    case 'thinking': {
      const signature = signatureOf(block)
      // A hidden thought has no readable text to send back, only its sealed data, which
      // `readAnswer` stored with `isHidden`.
      if (block.isHidden) return { type: 'redacted_thinking', data: signature }
      return { type: 'thinking', thinking: block.thinking, ...(signature && { signature }) }
    }
    case 'tool_use':
      return { type: 'tool_use', id: block.id, name: block.name, input: block.input }
    case 'tool_result': {
      const { toolUseId, content } = block
      // The blocks within a result take the same route, so a picture that a tool returned gets the
      // same form as one from the user.
      const formatted = typeof content === 'string' ? content : content.map(formatBlock)
      return { type: 'tool_result', tool_use_id: toolUseId, content: formatted }
    }
    case 'image': {
      const { source } = block
      return {
        type: 'image',
        source:
          source.type === 'base64'
            ? { type: 'base64', media_type: source.mediaType, data: source.data }
            : { type: 'url', url: source.url },
      }
    }
    default:
      // A block that a later version of the application stored.
      return { type: 'text', text: '[unsupported block]' }
  }
}

/**
 * A seal from the OpenAI Responses format means nothing here and counts as none. An empty one
 * becomes undefined too, since `takesThinking` tests for exactly that.
 */
const signatureOf = ({ encryptedContent, encryptedContentProvider }: ThinkingBlock) =>
  encryptedContentProvider === 'openai-responses' ? undefined : encryptedContent || undefined
