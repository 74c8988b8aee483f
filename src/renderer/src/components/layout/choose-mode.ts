import { useChatStore } from '../../stores/chat-store.ts'
import type { WorkMode } from '../../stores/ui-store.ts'

/** Sets the mode of the conversation on screen, or of the one that is yet to begin. The window follows it. */
export function chooseMode(mode: WorkMode): void {
  const { activeSessionId, updateSessionMode, chooseForNextSession } = useChatStore.getState()
  if (activeSessionId) updateSessionMode(activeSessionId, mode)
  else chooseForNextSession({ mode })
}
