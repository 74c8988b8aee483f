import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { isFullyLoaded, rowsToMessages, type Session } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/**
 * A session with all its messages, without leaving them in memory: a backup reads every conversation there is. Fails
 * when some cannot be read, because a file that silently lacks them would be taken for the whole.
 */
export async function readWholeSession(id: string): Promise<Session | undefined> {
  const find = () => findSession(useChatStore.getState(), id)
  if (find()?.messagesLoaded === false) {
    const messages = rowsToMessages(await ipcClient.invoke('DbService.listMessages', id))
    const session = find()
    // If the messages are in memory by now, the session was opened or written to meanwhile, and memory counts.
    if (session?.messagesLoaded === false)
      return { ...session, messages, messageCount: messages.length, messagesLoaded: true }
  }
  await useChatStore.getState().loadSessionMessages(id)
  const session = find()
  if (session && !isFullyLoaded(session)) {
    const messages = texts.t('unit.messages')
    throw new Error(`${session.messages.length} / ${session.messageCount} ${messages}`)
  }
  return session
}
