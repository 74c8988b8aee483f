/**
 * What an agent shows belongs beside its own conversation: at once where that is on the screen, else when its user comes
 * back to it.
 */
import { followSessions } from '../../stores/chat/side-data.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** The latest, by session. */
const waiting = new Map<string, () => void>()

export function showIn(sessionId: string, show: () => void): void {
  if (sessionId === useChatStore.getState().activeSessionId) show()
  else waiting.set(sessionId, show)
}

export const showOnReturn = (): (() => void) =>
  followSessions({
    show(sessionId) {
      const show = waiting.get(sessionId ?? '')
      if (!show) return
      waiting.delete(sessionId ?? '')
      // Behind the change of the conversation, which closes what was open beside the last one.
      setTimeout(show)
    },
    drop: (sessionId) => void waiting.delete(sessionId),
  })
