/**
 * Conversations on their way to the database. Nobody has to wait for a write; the host handles them in the order
 * in which they are sent.
 */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { createBackgroundWriter } from '../../base/ipc/background-writes.ts'
import { holdRequests, ipcClient, sendHeldRequests } from '../../base/ipc/ipc-client.ts'
import { isCalmChange } from '../calm-store.ts'
import { createMessageWrites } from './message-writes.ts'
import { firstSortOrder, messageToRow, type Session, sessionToRow } from './session.ts'

export function createChatDatabase(findSession: (id: string) => Session | undefined) {
  /** The sessions that were deleted here. Neither a run that outlives its session nor a late answer may bring one back. */
  const deleted = new Set<string>()
  const writer = createBackgroundWriter('conversation', (id) => {
    const session = findSession(id)
    if (session) messageWrites.forget(id)
    return session && saveSession(session)
  })
  /** Holds back what a run changes for a few milliseconds, so that its next request to the model goes out first. */
  const send = (request: () => Promise<unknown>) =>
    isCalmChange() ? new Promise((resolve) => holdRequests(() => resolve(request()))) : request()

  /** The latest write of each session. The host answers in order, so once this one is done, all earlier ones are. */
  const lastWrites = new Map<string, Promise<void>>()

  const write = async (sessionId: string, request: () => Promise<unknown>) => {
    if (!findSession(sessionId) && deleted.has(sessionId)) return
    const written = writer.write(sessionId, () => send(request))
    lastWrites.set(sessionId, written)
    await written
    if (lastWrites.get(sessionId) === written) lastWrites.delete(sessionId)
  }
  const messageWrites = createMessageWrites(write)

  const forgetSession = (sessionId: string) => {
    messageWrites.forget(sessionId)
    deleted.add(sessionId)
  }

  const removeSession = (id: string) =>
    writer.remove(id, () => ipcClient.invoke('DbService.deleteSession', id))

  const flush = () => {
    messageWrites.flush()
    sendHeldRequests()
    writer.flush()
  }

  // Everything is sent when the page is hidden or about to close, since no timer may fire after that.
  addEventListener('visibilitychange', flush)
  addEventListener('pagehide', flush)

  return {
    /** Sends all that waits, so that a request sent next finds it in the database. */
    flush,
    /** Settles once all changes so far are on disk, or the user has been told that they are not. */
    async whenStored(sessionId: string) {
      messageWrites.flush(sessionId)
      await lastWrites.get(sessionId)
    },
    /** Sessions of which the database does not know the latest: not written yet, or deleted. */
    getAhead: () => [...writer.getBehind(), ...deleted],

    createSession(session: Session) {
      deleted.delete(session.id)
      write(session.id, () => ipcClient.invoke('DbService.createSession', sessionToRow(session)))
    },

    /** Fails when it is not stored. */
    async importSession(session: Session) {
      const { id, messages } = session
      deleted.delete(id)
      await ipcClient.invoke('DbService.importSession', {
        session: sessionToRow(session),
        messages: messages.map((message, index) => messageToRow(id, message, index)),
      })
    },

    /** A field without a value is cleared. */
    updateSession(id: string, fields: Partial<Session>) {
      const patch = Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? null]))
      write(id, () => ipcClient.invoke('DbService.updateSession', { id, patch }))
    },

    deleteSession(id: string) {
      forgetSession(id)
      removeSession(id)
    },

    /** Deletes all sessions but those of bots, which are not among `sessions`. */
    clearAllSessions(sessions: Session[]) {
      const cleared = sessions.map(({ id }) => id)
      cleared.forEach(forgetSession)
      // If this fails, the sessions are deleted one by one, since there may be new ones by the next attempt.
      ipcClient.invoke('DbService.clearAllSessions').catch(() => cleared.forEach(removeSession))
    },

    addMessage: (sessionId: string, message: UnifiedMessage, sortOrder: number) =>
      write(sessionId, () =>
        ipcClient.invoke('DbService.addMessage', messageToRow(sessionId, message, sortOrder)),
      ),

    setMessageState: (sessionId: string, id: string, state: UnifiedMessage['state'] | null) =>
      write(sessionId, () => ipcClient.invoke('DbService.updateMessage', { id, patch: { state } })),
    updateMessage: messageWrites.updateNow,
    updateMessageSoon: messageWrites.updateSoon,

    clearMessages: (sessionId: string) =>
      write(sessionId, () => ipcClient.invoke('DbService.clearMessages', sessionId)),

    truncateMessages: (sessionId: string, fromSortOrder: number) =>
      write(sessionId, () =>
        ipcClient.invoke('DbService.truncateMessagesFrom', { sessionId, fromSortOrder }),
      ),

    /** Puts all messages that memory holds in the place of the stored ones. */
    replaceMessages(session: Session) {
      messageWrites.forget(session.id)
      write(session.id, () => replaceMessages(session))
    },
  }
}

/** Sends all requests at once, so that they also leave a page that is closing. */
async function saveSession(session: Session): Promise<void> {
  const { id, messages } = session
  const [created, ...changes] = await Promise.allSettled([
    // Fails where the row exists; the next request then brings it up to date.
    ipcClient.invoke('DbService.createSession', sessionToRow(session)),
    ipcClient.invoke('DbService.updateSession', { id, patch: sessionToRow(session) }),
    // Messages that were never loaded have not changed either.
    session.messagesLoaded && replaceMessages(session),
  ])
  for (const change of changes) if (change.status === 'rejected') throw change.reason
  // Storing messages fails when the session's row is missing. Without messages, only a look at the row can tell.
  if (
    created.status === 'rejected' &&
    !messages.length &&
    !(await ipcClient.invoke('DbService.getSessionRow', id))
  ) {
    throw created.reason
  }
}

async function replaceMessages(session: Session): Promise<void> {
  const { id: sessionId } = session
  const fromSortOrder = firstSortOrder(session)
  const messages = session.messages.map((message, index) =>
    messageToRow(sessionId, message, fromSortOrder + index),
  )
  if (fromSortOrder === 0) {
    await ipcClient.invoke('DbService.replaceMessages', { sessionId, messages })
    return
  }
  // Memory holds only the end of the conversation; the rest must stay.
  await Promise.all([
    ipcClient.invoke('DbService.truncateMessagesFrom', { sessionId, fromSortOrder }),
    ...messages.map((message) => ipcClient.invoke('DbService.addMessage', message)),
  ])
}
