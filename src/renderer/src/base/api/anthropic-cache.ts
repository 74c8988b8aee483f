/**
 * The server keeps what stands before a mark for some minutes, and reads it again at a tenth of the price. A request finds
 * what an earlier one has marked, in the same place or a few blocks before a mark of its own. A request may have four marks,
 * and the system prompt has the first.
 */
import type { AnthropicMessage } from './anthropic-messages.ts'

export const CACHE_MARK = { cache_control: { type: 'ephemeral' } }

export function markMessages(messages: AnthropicMessage[]): AnthropicMessage[] {
  // Each request ends with what the user or a tool has said, and marks it: the next ones find it there.
  const ends = messages.flatMap(({ role }, index) => (role === 'user' ? index : [])).slice(-3)
  return messages.map((message, index) => (ends.includes(index) ? mark(message) : message))
}

function mark({ role, content }: AnthropicMessage): AnthropicMessage {
  const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { role, content: blocks.with(-1, { ...blocks.at(-1), ...CACHE_MARK }) }
}
