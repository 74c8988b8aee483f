/*
 * Joins a message's texts by line breaks, drops the reminders and trims what remains.
 */
import { withoutReminders } from '#shared/reminders.ts'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'

export function extractPlainText(content: UnifiedMessage['content']): string {
  return withoutReminders(textsOf(content).join('\n')).trim()
}
