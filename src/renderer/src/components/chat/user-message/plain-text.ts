import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'

/** What the system tells the model within a turn of the user, who has not written it and does not see it. */
const REMINDER = /<system-remind(?:er)?>[\s\S]*?<\/system-remind(?:er)?>\s*/g

export function extractPlainText(content: UnifiedMessage['content']): string {
  return textsOf(content).join('\n').replace(REMINDER, '').trim()
}
