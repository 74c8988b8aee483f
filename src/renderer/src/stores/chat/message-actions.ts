/** What happens to the messages of a conversation, from the first piece of an answer to its removal. */
import type { CutOffBlock, FailureBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { answerOpenCalls } from './clean-up.ts'
import { appendCutOff, appendFailure } from './content.ts'
import type { Edits, SetChatState } from './edits.ts'
import { changeMessage, changeSession, setStreamingMessage } from './state.ts'
import { insertSummary } from './summary.ts'
import { addMessage, findLastAnswer, findLastUserText, replaceMessages } from './transcript.ts'

export interface MessageActions {
  getSessionMessages(sessionId: string): UnifiedMessage[]

  /** Null when the answer has ended. */
  setStreamingMessageId(sessionId: string, messageId: string | null): void
  addMessage(sessionId: string, message: UnifiedMessage): void
  updateMessage(sessionId: string, messageId: string, patch: Partial<UnifiedMessage>): void
  /** Changes a message that streams: the database gets it when the stream pauses. */
  growMessage(sessionId: string, messageId: string, change: (message: UnifiedMessage) => UnifiedMessage): void

  /** Says below the answer why it has ended. */
  addFailure(sessionId: string, messageId: string, text: string, reason?: FailureBlock['reason']): void
  addCutOff(sessionId: string, messageId: string, reason: CutOffBlock['reason'], explanation?: string): void

  /** Removes the last answer and all that follows it; answers the text that it was an answer to. */
  removeLastAssistantMessage(sessionId: string): string | null
  /** Removes the message at this position and all later ones. */
  truncateMessagesFrom(sessionId: string, index: number): void
  replaceSessionMessages(sessionId: string, messages: UnifiedMessage[]): void
  /** Marks messages that others replace. They stay until the next answer begins, but no model answers them any more. */
  markReplaced(sessionId: string, messageIds: Iterable<string>): void
  /** Puts the summary in front of `next`, the first round that it does not cover. What it sums up stays. */
  addSummary(sessionId: string, summary: UnifiedMessage, next: UnifiedMessage): void
  /** Gives every tool call that has no result one that says so. */
  answerOpenCalls(sessionId: string): void
}

/** Always the same empty list, so that nothing is drawn again for it. */
const NO_MESSAGES: UnifiedMessage[] = []

export function createMessageActions(set: SetChatState, edits: Edits): MessageActions {
  const { find, database, editSession, growMessage, settleMessage, cutSession } = edits
  const getSessionMessages = (sessionId: string) => find(sessionId)?.messages ?? NO_MESSAGES

  const replaceSessionMessages = (sessionId: string, messages: UnifiedMessage[]) => {
    set((state) => changeSession(state, sessionId, (session) => replaceMessages(session, messages)))
    const session = find(sessionId)
    if (!session) return
    database.replaceMessages(session)
    editSession(sessionId, { updatedAt: Date.now() })
  }

  return {
    getSessionMessages,
    replaceSessionMessages,
    addSummary: (sessionId, summary, next) =>
      replaceSessionMessages(sessionId, insertSummary(getSessionMessages(sessionId), summary, next)),

    setStreamingMessageId(sessionId, messageId) {
      set((state) => setStreamingMessage(state, sessionId, messageId))
      const open = messageId
        ? undefined
        : getSessionMessages(sessionId).findLast(({ state }) => state === 'open')
      if (!open) return
      set((state) => changeMessage(state, sessionId, open.id, ({ state: _open, ...message }) => message))
      database.setMessageState(sessionId, open.id, null)
    },

    markReplaced(sessionId, messageIds) {
      for (const id of messageIds) {
        set((state) => changeMessage(state, sessionId, id, (message) => ({ ...message, state: 'replaced' })))
        database.setMessageState(sessionId, id, 'replaced')
      }
    },

    addMessage(sessionId, message) {
      const sortOrder = find(sessionId)?.messageCount ?? 0
      const updatedAt = Date.now()
      set((state) => changeSession(state, sessionId, (session) => addMessage(session, message, updatedAt)))
      database.addMessage(sessionId, message, sortOrder)
      database.updateSession(sessionId, { updatedAt })
    },

    updateMessage: (sessionId, messageId, patch) =>
      settleMessage(sessionId, messageId, (message) => ({ ...message, ...patch })),
    growMessage,

    addFailure: (sessionId, messageId, text, reason) =>
      settleMessage(sessionId, messageId, (message) =>
        appendFailure(message, { ...(reason && { reason }), text }),
      ),
    addCutOff: (sessionId, messageId, reason, explanation) =>
      settleMessage(sessionId, messageId, (message) => appendCutOff(message, reason, explanation)),

    removeLastAssistantMessage(sessionId) {
      const session = find(sessionId)
      const index = session ? findLastAnswer(session.messages) : -1
      if (!session || index < 0) return null
      cutSession(session, index)
      return findLastUserText(getSessionMessages(sessionId))
    },
    truncateMessagesFrom(sessionId, index) {
      const session = find(sessionId)
      if (!session?.messages[index]) return
      cutSession(session, index)
      editSession(sessionId, { updatedAt: Date.now() })
    },

    answerOpenCalls(sessionId) {
      const before = getSessionMessages(sessionId)
      const messages = answerOpenCalls(before)
      if (messages !== before) replaceSessionMessages(sessionId, messages)
    },
  }
}
