/** Servers refuse a tool call without its result and a result without its call: alone, either becomes a text. */

import type { ContentBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import { pairToolCalls } from '../../../base/api/tool-call-pairs.ts'
import { texts } from '../../../locales/texts.ts'
import { serializeResult } from './conversation-summary.ts'

const INPUT_LIMIT = 200
const RESULT_LIMIT = 300

export function sanitizeOrphanedToolBlocks(messages: UnifiedMessage[]): UnifiedMessage[] {
  // Holds the block objects themselves, not their ids: a block counts as paired only if it is the
  // very object that pairToolCalls gave back.
  const paired = new Set<ContentBlock>(pairToolCalls(messages).flatMap(({ call, result }) => [call, result]))
  let hasOrphans = false
  const rewritten = messages.map((message) => {
    if (typeof message.content === 'string') return message
    const content = message.content.map((block) => (paired.has(block) ? block : toText(block)))
    // Works because toText hands back the same object for a block it does not change.
    if (content.every((block, index) => block === message.content[index])) return message
    hasOrphans = true
    return { ...message, content }
  })
  // The caller gets its own list back, and nothing is filtered either: empty messages are dropped
  // only when something was rewritten.
  if (!hasOrphans) return messages
  return rewritten.filter(({ content }) => (typeof content === 'string' ? content.trim() : content.length))
}

function toText(block: ContentBlock): ContentBlock {
  if (block.type === 'tool_use') {
    // The cut may fall in the middle of the JSON. That does no harm, as it becomes part of a text.
    const input = JSON.stringify(block.input).slice(0, INPUT_LIMIT)
    const call = { ns: 'agent', name: block.name, input } as const
    return { type: 'text', text: texts.t('contextCompression.previousToolCall', call) }
  }
  if (block.type === 'tool_result') {
    const whole = serializeResult(block)
    // A result of exactly 300 characters stays whole; one of 301 becomes 300 and three dots.
    const content = whole.length > RESULT_LIMIT ? `${whole.slice(0, RESULT_LIMIT)}...` : whole
    const result = { ns: 'agent', error: block.isError, content } as const
    return { type: 'text', text: texts.t('contextCompression.previousToolResult', result) }
  }
  return block
}
