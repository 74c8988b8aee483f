import type { UnifiedMessage } from '../../../base/api/messages.ts'
import { stripThinkTags } from '../../../base/api/think-tags.ts'
import { normalizeStructuredBlocks } from '../../markdown/normalize-blocks.ts'

/** What an answer says, without what was thought and done for it. */
export function toPlainText(content: UnifiedMessage['content']): string {
  if (typeof content === 'string') return stripThinkTags(content)
  return normalizeStructuredBlocks(content)
    .flatMap((block) => (block.type === 'text' ? stripThinkTags(block.text) : []))
    .join('\n')
}
