/**
 * Every run that answers a session, one at a time for each. A run ends once: when its work is done, when it is
 * stopped, or when its session goes. A stop takes effect within the call, so the next message can be sent at once,
 * while what the stopped run had begun winds down on its own.
 */
import { blocksOf, type CutOffBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'

export interface Run {
  readonly sessionId: string
  /** Aborted by a stop, and not by an end in the course of things. */
  readonly signal: AbortSignal
  /** Calls the task when the run ends, in whatever way, or at once if it has ended already. */
  whenEnded(task: () => void): void
}

interface OpenRun extends Run {
  stop: AbortController
  tasks: (() => void)[]
}

const runs = new Map<string, OpenRun>()

/** Whether an agent is at work in any conversation. */
export const hasRuns = () => runs.size > 0

export const hasActiveSessionRun = (sessionId: string) => runs.has(sessionId)

/** An earlier run of the session is stopped. */
export function startRun(sessionId: string): Run {
  stopRun(sessionId)
  const stop = new AbortController()
  const tasks: (() => void)[] = []
  const run: OpenRun = {
    sessionId,
    signal: stop.signal,
    stop,
    tasks,
    whenEnded: (task) => (runs.get(sessionId) === run ? void tasks.push(task) : task()),
  }
  runs.set(sessionId, run)
  useAgentStore.getState().setSessionStatus(sessionId, 'running')
  return run
}

/** The answer that the run under way writes. */
function findAnswer(sessionId: string): UnifiedMessage | undefined {
  const { streamingMessages, getSessionMessages } = useChatStore.getState()
  return getSessionMessages(sessionId).findLast(({ id }) => id === streamingMessages[sessionId])
}

/** The run under way writes to the people of a bot's chat. */
export const isAnsweringChat = (sessionId: string) => findAnswer(sessionId)?.source === 'bot'

export function endRun({ sessionId, signal }: Run): void {
  const run = runs.get(sessionId)
  // A run that was stopped has ended already, and the session may have a newer one.
  if (run?.signal !== signal) return
  runs.delete(sessionId)
  const ending = hasFailed(sessionId) ? 'failed' : 'completed'
  useChatStore.getState().setStreamingMessageId(sessionId, null)
  useAgentStore.getState().setSessionStatus(sessionId, signal.aborted ? null : ending)
  for (const task of run.tasks) task()
}

/** A run has failed if its answer says what went wrong. */
function hasFailed(sessionId: string): boolean {
  const answer = findAnswer(sessionId)
  return answer !== undefined && blocksOf(answer).some(({ type }) => type === 'failure')
}

/** With a reason, the answer says for good why it ended. */
export function stopRun(sessionId: string, reason?: CutOffBlock['reason']): void {
  const run = runs.get(sessionId)
  if (!run) return
  const { streamingMessages, addCutOff } = useChatStore.getState()
  const { [sessionId]: answerId } = streamingMessages
  run.stop.abort()
  endRun(run)
  if (reason && answerId) addCutOff(sessionId, answerId, reason)
}

/**
 * For a change that must not come between an answer and the results of its tools: made now, or once the session's run has
 * ended.
 */
export function whenSessionRests(sessionId: string, task: (wasStopped: boolean) => void): void {
  const run = runs.get(sessionId)
  if (run) run.whenEnded(() => task(run.signal.aborted))
  else task(false)
}
