/** The user has the end of the conversation on screen answered anew, or rewords his last message. */
import { endsInReport, isQuestion, isRealUserMessage } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { findLeftBehind } from './left-behind.ts'
import { seeBeside } from './prompt/written-beside.ts'
import { removalBehindSteps, removalOf } from './removal.ts'
import { abortSession } from './run-control.ts'
import { hasActiveSessionRun, isAnsweringChat, stopRun, whenSessionRests } from './runs.ts'
import { beginTurn, noteUser } from './send-message.ts'
import { listAtDesk } from './side.ts'
import { prepareTurn } from './turn.ts'
import { wordDifferently } from './user-message.ts'

/** The question stays as it is, pictures included, and so does what was done for it by an answer that has failed. */
export async function retryLastMessage(): Promise<void> {
  const { activeSessionId, getSessionMessages } = useChatStore.getState()
  const turn = activeSessionId && (await prepareTurn(activeSessionId))
  if (!turn || hasActiveSessionRun(activeSessionId)) return
  const messages = getSessionMessages(activeSessionId)
  const asked = messages.findLastIndex(isQuestion)
  if (asked < 0 || endsInReport(messages)) return
  noteUser(activeSessionId)
  // An answer that the people of a bot's chat have read is not taken back: the new one goes on from there.
  const isForChat = messages[asked]?.source === 'bot'
  const answer = listAtDesk(turn.session, messages.slice(asked + 1))
  beginTurn(turn, undefined, isForChat ? new Map() : removalBehindSteps(answer))
}

/**
 * Replaces a message of the user, the last one unless another is named, and all that follows it. A refusal leaves
 * everything as it is, and answers false.
 */
export async function editAndResend(text: string, messageId?: string): Promise<boolean> {
  const { activeSessionId, getSessionMessages } = useChatStore.getState()
  const beside = activeSessionId ? seeBeside(activeSessionId) : undefined
  const turn = activeSessionId && (await prepareTurn(activeSessionId))
  if (!turn) return false
  // In a bot's conversation, an answer to the chat may be under way. It is finished first.
  if (isAnsweringChat(activeSessionId))
    await new Promise<void>((resolve) => whenSessionRests(activeSessionId, () => resolve()))
  const index = getSessionMessages(activeSessionId).findLastIndex(
    (message) => isRealUserMessage(message) && message.id === (messageId ?? message.id),
  )
  if (index < 0) return false
  // In a bot's conversation only the run stops: a team there works for the chat.
  if (turn.session.pluginId !== undefined) stopRun(activeSessionId, 'stopped')
  else abortSession(activeSessionId)
  const replaced = listAtDesk(turn.session, getSessionMessages(activeSessionId).slice(index))
  const [asked] = replaced
  if (!asked) return false
  noteUser(activeSessionId)
  useChatStore.getState().markReplaced(activeSessionId, removalOf(replaced).keys())
  beginTurn(turn, wordDifferently(asked, text, { beside, leftBehind: findLeftBehind(replaced) }), new Map())
  return true
}
