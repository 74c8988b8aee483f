/**
 * What an agent shows belongs beside its own conversation: at once where that is on the screen, else when its user comes
 * back to it.
 */
import { followSessions } from '../../stores/chat/side-data.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** What to show when the user comes back to a session. Each keeps only the latest. */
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
      // Waits until the conversation has changed, since the change closes whatever was open beside the last one.
      setTimeout(show)
    },
    drop: (sessionId) => void waiting.delete(sessionId),
  })
