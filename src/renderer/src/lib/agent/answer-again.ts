/** What the user does to the end of the conversation on screen: have it answered anew, or word it differently. */
import { findLastAnswer, isRealUserMessage } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { abortSession } from './run-control.ts'
import { hasActiveSessionRun } from './runs.ts'
import { beginTurn, noteUser } from './send-message.ts'
import { prepareTurn } from './turn.ts'

/** The question stays as it is, pictures included. */
export async function retryLastMessage(): Promise<void> {
  const { activeSessionId, getSessionMessages, removeLastAssistantMessage } = useChatStore.getState()
  const turn = activeSessionId && (await prepareTurn(activeSessionId))
  if (!turn || hasActiveSessionRun(activeSessionId)) return
  const messages = getSessionMessages(activeSessionId)
  const before = messages.slice(0, Math.max(0, findLastAnswer(messages)))
  if (before.findLast(({ role }) => role !== 'system')?.role !== 'user') return
  removeLastAssistantMessage(activeSessionId)
  noteUser(activeSessionId)
  beginTurn(turn)
}

/**
 * Replaces a message of the user, the last one unless another is named, and all that follows it. A refusal leaves
 * everything as it is.
 */
export async function editAndResend(text: string, messageId?: string): Promise<void> {
  const { activeSessionId, getSessionMessages, truncateMessagesFrom } = useChatStore.getState()
  const turn = activeSessionId && (await prepareTurn(activeSessionId))
  if (!turn) return
  const index = getSessionMessages(activeSessionId).findLastIndex(
    (message) => isRealUserMessage(message) && message.id === (messageId ?? message.id),
  )
  if (index < 0) return
  abortSession(activeSessionId)
  truncateMessagesFrom(activeSessionId, index)
  noteUser(activeSessionId)
  beginTurn(turn, { text, images: [] })
}
