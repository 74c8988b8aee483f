import { useChatStore } from '../../stores/chat-store.ts'
import type { WorkMode } from '../../stores/ui-store.ts'

/** Of the conversation on screen, or of the one that is yet to begin. The window follows. */
export function chooseMode(mode: WorkMode): void {
  const { activeSessionId, updateSessionMode, chooseForNextSession } = useChatStore.getState()
  if (activeSessionId) updateSessionMode(activeSessionId, mode)
  else chooseForNextSession({ mode })
}
