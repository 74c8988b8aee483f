/**
 * What models are told beside the words of the user: how things stood when the message was sent. It stays with the message,
 * so that a service is sent the same again and finds it in its cache, and is replaced only while nothing follows it.
 */
import type { ContentBlock, ReminderBlock, UnifiedMessage } from './messages.ts'

export const reminderOf = ({ content }: Pick<UnifiedMessage, 'content'>): ReminderBlock | undefined =>
  typeof content === 'string' ? undefined : content.find((block) => block.type === 'reminder')

/** Changes the given fields of the message's reminder, or gives it one. */
export function remind(
  message: UnifiedMessage,
  reminder: Partial<Omit<ReminderBlock, 'type'>>,
): UnifiedMessage {
  const { content } = withoutReminder(message)
  const own: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return {
    ...message,
    content: [{ text: '', ...reminderOf(message), ...reminder, type: 'reminder' }, ...own],
  }
}

export function withoutReminder(message: UnifiedMessage): UnifiedMessage {
  const { content } = message
  if (typeof content === 'string' || !reminderOf(message)) return message
  return { ...message, content: content.filter(({ type }) => type !== 'reminder') }
}
