/** How a conversation changes: first in memory and then, without making anyone wait, in the database as well. */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { createChatDatabase } from './database.ts'
import type { Session } from './session.ts'
import { type ChatState, changeMessage, changeSession, findSession } from './state.ts'
import { cutMessages } from './transcript.ts'

export type SetChatState = (change: (state: ChatState) => ChatState) => void

type MessageChange = [
  sessionId: string,
  messageId: string,
  change: (message: UnifiedMessage) => UnifiedMessage,
]

export function createEdits(set: SetChatState, get: () => ChatState) {
  const find = (id: string) => findSession(get(), id)
  const database = createChatDatabase(find)

  const patchSession = (id: string, patch: Partial<Session>) =>
    set((state) => changeSession(state, id, (session) => ({ ...session, ...patch })))

  /** In memory and in the database. */
  const editSession = (id: string, fields: Partial<Session>) => {
    patchSession(id, fields)
    database.updateSession(id, fields)
  }

  const applyChange = ([sessionId, messageId, change]: MessageChange) => {
    set((state) => changeMessage(state, sessionId, messageId, change))
    return find(sessionId)?.messages.findLast(({ id }) => id === messageId)
  }

  /** Changes a message that streams: the database gets it when the stream pauses. */
  const growMessage = (...change: MessageChange) => {
    const message = applyChange(change)
    if (message) database.updateMessageSoon(change[0], message)
  }

  /** Changes a message at the end of a phase: the database gets it at once. */
  const settleMessage = (...change: MessageChange) => {
    const message = applyChange(change)
    if (message) database.updateMessage(change[0], message)
  }

  /** Keeps the messages before the index. */
  const cutSession = (session: Session, index: number) => {
    const cut = cutMessages(session, index)
    patchSession(session.id, cut)
    database.truncateMessages(session.id, cut.messageCount)
  }

  return { find, database, patchSession, editSession, growMessage, settleMessage, cutSession }
}

export type Edits = ReturnType<typeof createEdits>
