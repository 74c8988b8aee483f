/**
 * Records in the conversation on screen that the global memory has changed while the application runs. It is a
 * system message: stored with the others, but neither shown nor sent to models.
 */
import { nanoid } from 'nanoid'
import { isFullyLoaded } from '../../../stores/chat/session.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import {
  type GlobalMemorySnapshot,
  getGlobalMemorySnapshot,
  loadGlobalMemorySnapshot,
  subscribeGlobalMemoryUpdates,
} from './memory-files.ts'

/** Marks the record, so that it is found again in its conversation. */
const GLOBAL_MEMORY_REMINDER_MARKER = '[global-memory-update]'

/** A start step; answers the function that ends the watching. */
export function watchGlobalMemory(): () => void {
  // The first load of the memory counts as no change, whatever it finds.
  let baseline = Number.POSITIVE_INFINITY
  const unsubscribe = subscribeGlobalMemoryUpdates((snapshot) => {
    const { activeSessionId } = useChatStore.getState()
    if (activeSessionId && snapshot.version > baseline)
      void upsertGlobalMemoryReminder(activeSessionId, snapshot)
  })
  void loadGlobalMemorySnapshot().then(() => {
    baseline = getGlobalMemorySnapshot().version
  })
  return unsubscribe
}

/** A conversation has one such record, which a later change brings up to date. */
export async function upsertGlobalMemoryReminder(
  sessionId: string,
  snapshot: GlobalMemorySnapshot,
): Promise<void> {
  const { loadSessionMessages, updateMessage, addMessage } = useChatStore.getState()
  await loadSessionMessages(sessionId)
  const session = findSession(useChatStore.getState(), sessionId)
  // An earlier record may be among the messages that could not be read.
  if (!session || !isFullyLoaded(session)) return
  const earlier = session.messages.findLast(
    ({ role, content }) =>
      role === 'system' && typeof content === 'string' && content.includes(GLOBAL_MEMORY_REMINDER_MARKER),
  )
  const content = buildGlobalMemoryReminder(snapshot)
  if (earlier) updateMessage(sessionId, earlier.id, { content })
  else addMessage(sessionId, { id: nanoid(), role: 'system', content, createdAt: Date.now() })
}

export function buildGlobalMemoryReminder({ path, content, updatedAt }: GlobalMemorySnapshot): string {
  const time = new Date(updatedAt ?? Date.now()).toLocaleString()
  return [
    '<system-reminder>',
    GLOBAL_MEMORY_REMINDER_MARKER,
    `Global memory ${content === undefined ? 'unavailable or empty' : 'updated'} (${time}).`,
    `Path: ${path === undefined ? 'path unavailable' : `\`${path}\``}`,
    '</system-reminder>',
  ].join('\n')
}
