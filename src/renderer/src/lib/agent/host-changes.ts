import type { SessionChange } from '#shared/services/db.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { hasActiveSessionRun, whenSessionRests } from './runs.ts'

/** A start step: conversations that the host changes by itself, for example for a bot, change here as well. */
export function followHostChanges(): () => void {
  return ipcClient.on('DbService.sessionChanged', ({ id, change }: SessionChange) => {
    const chat = useChatStore.getState()
    // `deleteSession` also removes what hangs on the conversation, and nothing that is still under way brings it back.
    if (change === 'gone') return chat.deleteSession(id)
    void chat.loadSessionRow(id)
    if (change === 'messages') whenSessionRests(id, () => void takeMessages(id))
  })
}

/** Reads the messages again if the page has any. For a conversation that was never opened, its row is enough. */
async function takeMessages(id: string): Promise<void> {
  const chat = useChatStore.getState()
  if (!findSession(chat, id)?.messages.length) return
  await chat.loadSessionMessages(id, true)
  // A run that has begun meanwhile keeps its own messages, so they are read again after it.
  if (hasActiveSessionRun(id)) whenSessionRests(id, () => void takeMessages(id))
}
