/** How the user ends what an agent does. */
import { blocksOf } from '../../base/api/messages.ts'
import { readEnding } from '../../stores/chat/call-endings.ts'
import { followSessions } from '../../stores/chat/side-data.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { replaceSessionPendingMessages } from './pending-messages.ts'
import { hasBegun } from './removal.ts'
import { getRunSteps } from './run-steps.ts'
import { stopRun } from './runs.ts'

/** The conversation on screen. A message that waits in its queue is sent next. */
export function stopStreaming(): void {
  const { activeSessionId } = useChatStore.getState()
  if (activeSessionId) abortSession(activeSessionId)
}

export function abortSession(sessionId: string): void {
  const { [sessionId]: answerId } = useChatStore.getState().streamingMessages
  stopRun(sessionId)
  if (answerId) noteStop(sessionId, answerId)
  for (const step of getRunSteps()) step.stop?.(sessionId)
}

/** Unless there is nothing of the answer yet, or one of its calls says what has become of it. */
function noteStop(sessionId: string, answerId: string): void {
  const { getSessionMessages, addCutOff } = useChatStore.getState()
  const messages = getSessionMessages(sessionId)
  const at = messages.findLastIndex(({ id }) => id === answerId)
  const answer = messages[at]
  const result = messages
    .slice(at + 1)
    .flatMap(blocksOf)
    .at(-1)
  const isTold = result?.type === 'tool_result' && readEnding(result) !== undefined
  if (answer && hasBegun(answer) && !isTold) addCutOff(sessionId, answerId, 'stopped')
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
