/** How the user ends what an agent does. */
import { followSessions } from '../../stores/chat/side-data.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { replaceSessionPendingMessages } from './pending-messages.ts'
import { getRunSteps } from './run-steps.ts'
import { stopRun } from './runs.ts'

/** The conversation on screen. A message that waits in its queue is sent next. */
export function stopStreaming(): void {
  const { activeSessionId } = useChatStore.getState()
  if (activeSessionId) abortSession(activeSessionId)
}

export function abortSession(sessionId: string): void {
  stopRun(sessionId, 'stopped')
  for (const step of getRunSteps()) step.stop?.(sessionId)
}

/** Before a conversation is cleared or deleted: nothing that waits in its queue is sent next. */
export function endSessionWork(sessionId: string): void {
  replaceSessionPendingMessages(sessionId, [])
  abortSession(sessionId)
}

/** A start step: nobody reads the answer to a conversation that is gone. */
export function endRunsWithSessions(): () => void {
  return followSessions({ drop: endSessionWork })
}
