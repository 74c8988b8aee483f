/**
 * What stands before a mark the server keeps for some minutes, and reads it again at a tenth of the price. A request finds
 * what an earlier one has marked, in the same place or a few blocks before a mark of its own. It may have four, and the
 * system prompt has the first.
 */
import type { AnthropicMessage } from './anthropic-messages.ts'

export const CACHE_MARK = { cache_control: { type: 'ephemeral' } }

export function markMessages(messages: AnthropicMessage[]): AnthropicMessage[] {
  const last = messages.length - 1
  const questions = messages.flatMap((message, index) => (isQuestion(message) ? index : []))
  // The context that goes with a question is left out once the next one comes, so what stays the same ends before it.
  const [before = -1, beforeThat = -1] = questions.reverse().map((index) => index - 1)
  const lastRequest = messages.findLastIndex(({ role }, index) => role === 'user' && index < last)
  const marked = [last, before, before === last - 1 ? beforeThat : lastRequest]
  return messages.map((message, index) => (marked.includes(index) ? mark(message) : message))
}

const isQuestion = ({ role, content }: AnthropicMessage) =>
  role === 'user' && (typeof content === 'string' || !content.some((block) => 'tool_use_id' in block))

function mark({ role, content }: AnthropicMessage): AnthropicMessage {
  const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { role, content: blocks.with(-1, { ...blocks.at(-1), ...CACHE_MARK }) }
}
