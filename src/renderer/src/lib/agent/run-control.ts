/** How the user ends what an agent does. */
import { followSessions } from '../../stores/chat/side-data.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { replaceSessionPendingMessages } from './pending-messages.ts'
import { getRunSteps } from './run-steps.ts'
import { stopRun } from './runs.ts'

/** Stops the work in the conversation on screen. A message that waits in its queue is sent next. */
export function stopStreaming(): void {
  const { activeSessionId } = useChatStore.getState()
  if (activeSessionId) abortSession(activeSessionId)
}

export function abortSession(sessionId: string): void {
  stopRun(sessionId, 'stopped')
  for (const step of getRunSteps()) step.stop?.(sessionId)
}

/** Called before a conversation is cleared or deleted, so nothing that waits in its queue is sent next. */
export function endSessionWork(sessionId: string): void {
  replaceSessionPendingMessages(sessionId, [])
  abortSession(sessionId)
}

/** A start step: ends the work in conversations that are gone, since nobody reads the answers. */
export function endRunsWithSessions(): () => void {
  return followSessions({ drop: endSessionWork })
}
