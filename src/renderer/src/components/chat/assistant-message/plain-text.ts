import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { stripThinkTags } from '../../markdown/think-tags.ts'

/** What an answer says, without what was thought and done for it. */
export function toPlainText(content: UnifiedMessage['content']): string {
  return textsOf(content).map(stripThinkTags).join('\n')
}
