import type { UnifiedMessage } from '../../../lib/api/messages.ts'
import { stripThinkTags } from '../markdown/think-tags.ts'

/** What an answer says, without what was thought and done for it. */
export function toPlainText(content: UnifiedMessage['content']): string {
  if (typeof content === 'string') return stripThinkTags(content)
  return content.flatMap((block) => (block.type === 'text' ? stripThinkTags(block.text) : [])).join('\n')
}
