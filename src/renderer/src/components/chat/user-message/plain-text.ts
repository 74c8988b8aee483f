import type { UnifiedMessage } from '../../../lib/api/messages.ts'

/** What the system tells the model within a turn of the user, who has not written it and does not see it. */
const REMINDER = /<system-remind(?:er)?>[\s\S]*?<\/system-remind(?:er)?>\s*/g

export function extractPlainText(content: UnifiedMessage['content']): string {
  return joinTexts(content).replace(REMINDER, '').trim()
}

export function joinTexts(content: UnifiedMessage['content']): string {
  if (typeof content === 'string') return content
  return content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n')
}
