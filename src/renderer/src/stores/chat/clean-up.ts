/** What has to leave a conversation before it is sent to a model again. */
import type { ContentBlock, ToolResultContent, UnifiedMessage } from '../../lib/api/messages.ts'

/**
 * Models refuse a tool call without its result and a result without its call, and learn nothing from calls
 * that failed. Pairs match over the whole conversation.
 */
export function sanitizeToolBlocksForResend(messages: UnifiedMessage[]): {
  messages: UnifiedMessage[]
  changed: boolean
} {
  const calls = new Set<string>()
  const results = new Set<string>()
  const stripped = new Set<string>()
  for (const block of messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content))) {
    if (block.type === 'tool_use') calls.add(block.id)
    if (block.type !== 'tool_result') continue
    results.add(block.toolUseId)
    if (block.isError || isLikelyToolErrorContent(block.content)) stripped.add(block.toolUseId)
  }
  for (const id of calls.symmetricDifference(results)) stripped.add(id)
  if (!stripped.size) return { messages, changed: false }

  const kept = messages.flatMap((message) => {
    const cleaned = keepBlocks(message, (block) => {
      if (block.type === 'tool_use') return !stripped.has(block.id)
      return block.type !== 'tool_result' || !stripped.has(block.toolUseId)
    })
    return cleaned !== message && !cleaned.content.length ? [] : [cleaned]
  })
  return { messages: kept, changed: true }
}

/** The form in which tools report a failure: a JSON object with the one key "error" and a text. */
export function isLikelyToolErrorContent(content: ToolResultContent): boolean {
  // Results can be long and many, so only what begins like a failure is parsed.
  if (typeof content !== 'string' || !/^\s*\{\s*"error"/.test(content)) return false
  try {
    const value: Record<string, unknown> = JSON.parse(content)
    return Object.keys(value).length === 1 && typeof value.error === 'string'
  } catch {
    return false
  }
}

export function stripSystemReminders(message: UnifiedMessage): UnifiedMessage {
  if (message.role !== 'user') return message
  return keepBlocks(
    message,
    (block) => block.type !== 'text' || !block.text.trimStart().startsWith('<system-reminder>'),
  )
}

/** The same message when it loses nothing. */
function keepBlocks(message: UnifiedMessage, keep: (block: ContentBlock) => boolean): UnifiedMessage {
  if (typeof message.content === 'string') return message
  const content = message.content.filter(keep)
  return content.length === message.content.length ? message : { ...message, content }
}
