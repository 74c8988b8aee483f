/** How the list of messages of a session grows and is cut. */
import { isSummary } from '../../base/api/context.ts'
import { isReport, textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { firstSortOrder, type Session } from './session.ts'

export function addMessage(session: Session, message: UnifiedMessage, now: number): Session {
  return {
    ...session,
    messages: [...session.messages, message],
    messageCount: session.messageCount + 1,
    // Counts as loaded although stored messages may be missing in memory: `messageCount` tells that they are.
    messagesLoaded: true,
    updatedAt: now,
  }
}

/** Keeps the messages before the index. */
export function cutMessages(session: Session, index: number): Session {
  return {
    ...session,
    messages: session.messages.slice(0, index),
    messageCount: firstSortOrder(session) + index,
  }
}

/** Puts `messages` in the place of those in memory; stored messages before them that were never loaded stay. */
export function replaceMessages(session: Session, messages: UnifiedMessage[]): Session {
  const before = session.messagesLoaded ? firstSortOrder(session) : 0
  return { ...session, messages, messageCount: before + messages.length, messagesLoaded: true }
}

/**
 * The last answer, with the tool results and the system's own notes that follow it; -1 when something else stands at
 * the end.
 */
export function findLastAnswer(messages: UnifiedMessage[]): number {
  const index = messages.findLastIndex((message) => message.role !== 'system' && !isToolResults(message))
  return messages[index]?.role === 'assistant' ? index : -1
}

export function findLastUserText(messages: UnifiedMessage[]): string | null {
  const content = messages.findLast(({ role }) => role === 'user')?.content
  const texts = content === undefined ? [] : textsOf(content)
  return texts.length ? texts.join('\n') : null
}

/** Tool results are shown with their calls, and never by themselves. */
export function isToolResults({ role, content }: UnifiedMessage): boolean {
  return role === 'user' && typeof content !== 'string' && content.every(({ type }) => type === 'tool_result')
}

/**
 * Whether a turn begins with this message: it holds words of the user, of a team or of people in a bot's chat. What a
 * scheduled job has brought waits for no answer.
 */
export const isQuestion = (message: UnifiedMessage) =>
  message.role === 'user' && message.source !== 'job' && !isToolResults(message) && !isSummary(message)

/**
 * Whether the conversation ends in what a scheduled job has brought: that answers no message, so no other answer can be
 * asked for.
 */
export const endsInReport = (messages: UnifiedMessage[]): boolean =>
  messages.findLast(({ role }) => role !== 'system')?.source === 'job'

/**
 * Whether the user can word the message differently: he has written it himself, at once or while an agent worked, and not in
 * the chat of a bot.
 */
export function isRealUserMessage(message: UnifiedMessage): boolean {
  const { role, content } = message
  const hasText = typeof content === 'string' || content.some(({ type }) => type === 'text')
  return role === 'user' && message.source !== 'bot' && !isReport(message) && hasText && !isSummary(message)
}
