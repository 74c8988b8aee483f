/** A conversation and its tools in the Responses format: one list of items, each on its own. */
import {
  type ContentBlock,
  picturesOf,
  type ToolResultContent,
  textsOf,
  type UnifiedMessage,
} from './messages.ts'
import { imageUrl, writeArguments } from './openai-chat-messages.ts'
import type { ToolDefinition } from './provider.ts'
import { toSendableMessages, type WireRules } from './sendable-messages.ts'
import { normalizeToolSchema } from './tool-schema.ts'

export function formatMessages(
  messages: UnifiedMessage[],
  systemPrompt: string | undefined,
  rules: WireRules = {},
): object[] {
  const items = toSendableMessages(messages, {
    ...rules,
    takesThinking: ({ encryptedContent, encryptedContentProvider }) =>
      Boolean(encryptedContent) && encryptedContentProvider !== 'anthropic',
  }).flatMap(({ role, content }): object[] => {
    if (typeof content === 'string') return [{ type: 'message', role, content }]
    const holdsImage = role === 'user' && content.some(({ type }) => type === 'image')
    return holdsImage
      ? [{ type: 'message', role, content: content.flatMap(formatPart) }]
      : [...content.flatMap((block) => formatItem(block, role)), ...showPictures(content)]
  })
  return systemPrompt ? [{ type: 'message', role: 'developer', content: systemPrompt }, ...items] : items
}

export function formatTools(tools: ToolDefinition[]): object[] {
  return tools.map(({ name, description, inputSchema }) => ({
    type: 'function',
    name,
    description,
    parameters: normalizeToolSchema(inputSchema),
    strict: false,
  }))
}

function formatPart(block: ContentBlock): object[] {
  if (block.type === 'text') return [{ type: 'input_text', text: block.text }]
  return block.type === 'image' ? [{ type: 'input_image', image_url: imageUrl(block) }] : []
}

function formatItem(block: ContentBlock, role: UnifiedMessage['role']): object[] {
  switch (block.type) {
    case 'text':
      return [{ type: 'message', role, content: block.text, ...(block.phase && { phase: block.phase }) }]
    case 'thinking': {
      const summary = block.thinking ? [{ type: 'summary_text', text: block.thinking }] : []
      return [{ type: 'reasoning', summary, encrypted_content: block.encryptedContent }]
    }
    case 'tool_use': {
      const args = writeArguments(block.input)
      return [
        { type: 'function_call', call_id: block.id, name: block.name, arguments: args, status: 'completed' },
      ]
    }
    case 'tool_result':
      return [{ type: 'function_call_output', call_id: block.toolUseId, output: formatOutput(block.content) }]
    default:
      return []
  }
}

/** A result is a text here: its pictures follow behind the results, in a message of the user. */
function formatOutput(content: ToolResultContent): string {
  if (typeof content === 'string') return content
  const images = content.flatMap((part) => (part.type === 'image' ? '[Image in the next message]' : []))
  return [...textsOf(content), ...images].join('\n')
}

function showPictures(results: ContentBlock[]): object[] {
  const pictures = results.flatMap(picturesOf).flatMap(formatPart)
  return pictures.length ? [{ type: 'message', role: 'user', content: pictures }] : []
}
