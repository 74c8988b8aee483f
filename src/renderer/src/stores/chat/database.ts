/**
 * Conversations on their way to the database. Nobody waits for a write; the host handles them in the order
 * in which they are sent. What streams is written once it pauses, and now and then while it does not.
 */
import type { UnifiedMessage } from '../../lib/api/messages.ts'
import { createBackgroundWriter } from '../../lib/ipc/background-writes.ts'
import { ipcClient } from '../../lib/ipc/ipc-client.ts'
import { firstSortOrder, messageToRow, type Session, sessionToPatch, sessionToRow } from './session.ts'

const QUIET_MS = 500
/** So much of an answer may be lost when the page ends without notice. */
const LONGEST_DELAY_MS = 5000

interface DelayedWrite {
  sessionId: string
  message: UnifiedMessage
  since: number
  timer: ReturnType<typeof setTimeout>
}

export function createChatDatabase(findSession: (id: string) => Session | undefined) {
  const delayed = new Map<string, DelayedWrite>()
  /** Neither a run that outlives its session nor a late answer may bring the session back. */
  const deleted = new Set<string>()
  const writer = createBackgroundWriter('conversation', (id) => {
    const session = findSession(id)
    return session && saveSession(session)
  })

  const write = (sessionId: string, request: () => Promise<unknown>) => {
    if (findSession(sessionId) || !deleted.has(sessionId)) writer.write(sessionId, request)
  }

  const cancelDelayed = (messageId: string) => {
    clearTimeout(delayed.get(messageId)?.timer)
    delayed.delete(messageId)
  }

  const forgetSession = (sessionId: string) => {
    for (const [id, entry] of delayed) if (entry.sessionId === sessionId) cancelDelayed(id)
    deleted.add(sessionId)
  }

  const removeSession = (id: string) =>
    writer.remove(id, () => ipcClient.invoke('DbService.deleteSession', id))

  const updateMessage = (sessionId: string, message: UnifiedMessage) => {
    cancelDelayed(message.id)
    const { id, content, usage } = message
    const patch = { content: JSON.stringify(content), ...(usage && { usage: JSON.stringify(usage) }) }
    write(sessionId, () => ipcClient.invoke('DbService.updateMessage', { id, patch }))
  }

  const flush = () => {
    for (const { sessionId, message } of [...delayed.values()]) updateMessage(sessionId, message)
    writer.flush()
  }

  // The page is hidden or about to close; after that no timer may fire any more.
  addEventListener('visibilitychange', flush)
  addEventListener('pagehide', flush)

  return {
    /** Sends all that waits, so that a request sent next finds it in the database. */
    flush,
    /** Sessions of which the database does not know the latest: not written yet, or deleted. */
    getAhead: () => [...writer.getBehind(), ...deleted],

    createSession(session: Session) {
      deleted.delete(session.id)
      write(session.id, () => ipcClient.invoke('DbService.createSession', sessionToRow(session)))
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

    clearAllSessions(sessions: Session[]) {
      // Those of bots stay stored.
      const cleared = sessions.filter(({ pluginId }) => !pluginId).map(({ id }) => id)
      cleared.forEach(forgetSession)
      // A second attempt takes them one by one, since there may be new ones by then.
      ipcClient.invoke('DbService.clearAllSessions').catch(() => cleared.forEach(removeSession))
    },

    addMessage: (sessionId: string, message: UnifiedMessage, sortOrder: number) =>
      write(sessionId, () =>
        ipcClient.invoke('DbService.addMessage', messageToRow(sessionId, message, sortOrder)),
      ),

    updateMessage,

    /** For a message that streams: half a second after its last change, but at least every five seconds. */
    updateMessageSoon(sessionId: string, message: UnifiedMessage) {
      const since = delayed.get(message.id)?.since ?? performance.now()
      cancelDelayed(message.id)
      const pause = Math.min(QUIET_MS, since + LONGEST_DELAY_MS - performance.now())
      const timer = setTimeout(() => updateMessage(sessionId, message), pause)
      delayed.set(message.id, { sessionId, message, since, timer })
    },

    clearMessages: (sessionId: string) =>
      write(sessionId, () => ipcClient.invoke('DbService.clearMessages', sessionId)),

    truncateMessages: (sessionId: string, fromSortOrder: number) =>
      write(sessionId, () =>
        ipcClient.invoke('DbService.truncateMessagesFrom', { sessionId, fromSortOrder }),
      ),

    /** All messages that memory holds, in place of the stored ones. */
    replaceMessages(session: Session) {
      for (const { id } of session.messages) cancelDelayed(id)
      write(session.id, () => replaceMessages(session))
    },
  }
}

/** All requests at once, so that they also leave a page that is closing. */
async function saveSession(session: Session): Promise<void> {
  const { id, messages } = session
  const [created, ...changes] = await Promise.allSettled([
    // Fails where the row exists; the next one then brings it up to date.
    ipcClient.invoke('DbService.createSession', sessionToRow(session)),
    ipcClient.invoke('DbService.updateSession', { id, patch: sessionToPatch(session) }),
    // Messages that were never loaded have not changed either.
    session.messagesLoaded && replaceMessages(session),
  ])
  for (const change of changes) if (change.status === 'rejected') throw change.reason
  // Without messages nothing above fails for want of the row.
  if (
    created.status === 'rejected' &&
    !messages.length &&
    !(await ipcClient.invoke('DbService.getSession', id))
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
