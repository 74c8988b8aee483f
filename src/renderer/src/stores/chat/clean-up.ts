/** What has to leave a conversation before it is sent to a model again. */
import type { ContentBlock, ToolResultContent, UnifiedMessage } from '../../base/api/messages.ts'
import { pairToolCalls } from '../../base/api/tool-call-pairs.ts'

/**
 * Models refuse a tool call without its result and a result without its call, and learn nothing from calls
 * that failed.
 */
export function sanitizeToolBlocksForResend(messages: UnifiedMessage[]): {
  messages: UnifiedMessage[]
  changed: boolean
} {
  const sound = new Set<ContentBlock>()
  for (const { call, result } of pairToolCalls(messages)) {
    if (!result.isError && !isLikelyToolErrorContent(result.content)) sound.add(call).add(result)
  }
  const kept = messages.flatMap((message) => {
    const cleaned = keepBlocks(
      message,
      (block) => sound.has(block) || (block.type !== 'tool_use' && block.type !== 'tool_result'),
    )
    return cleaned !== message && !cleaned.content.length ? [] : [cleaned]
  })
  const changed = kept.length < messages.length || kept.some((message, index) => message !== messages[index])
  return { messages: changed ? kept : messages, changed }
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
