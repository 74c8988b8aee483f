import { getPendingSessionMessages, replaceSessionPendingMessages } from '../../lib/agent/pending-messages.ts'
import { isAnsweringChat, stopRun } from '../../lib/agent/runs.ts'
import { listAtDesk } from '../../lib/agent/side.ts'
import { readWholeSession } from '../../lib/session-export/whole-session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'
import { isOfChat } from '../../stores/task/lists.ts'
import { useTaskStore } from '../../stores/task-store.ts'

/**
 * Of a bot's conversation, all that its owner has there goes, and nothing that was said in the chat or is done for it. Answers
 * what brings it back to its place; nothing when the conversation is gone.
 */
export async function clearAtDesk(sessionId: string): Promise<(() => void) | undefined> {
  const { getSessionMessages, loadSessionMessages, replaceSessionMessages } = useChatStore.getState()
  const { readSessionTasks, addTask, deleteTask } = useTaskStore.getState()
  const { plans, deletePlan, restorePlan } = usePlanStore.getState()
  const isOwn = ({ source }: { source?: string }) => source !== 'team'

  const waiting = getPendingSessionMessages(sessionId)
  replaceSessionPendingMessages(
    sessionId,
    waiting.filter((message) => !isOwn(message)),
  )
  if (!isAnsweringChat(sessionId)) stopRun(sessionId, 'stopped')
  const tasks = (await readSessionTasks(sessionId)).filter((task) => !isOfChat(task))
  const ownPlans = Object.values(plans).filter((plan) => plan.sessionId === sessionId)
  await loadSessionMessages(sessionId)
  const session = await readWholeSession(sessionId)
  if (!session) return undefined

  const { messages } = session
  const cleared = new Set(listAtDesk(session, messages).map(({ id }) => id))
  replaceSessionMessages(
    sessionId,
    messages.filter(({ id }) => !cleared.has(id)),
  )
  for (const { id } of tasks) deleteTask(id)
  for (const { id } of ownPlans) deletePlan(id)

  return () => {
    // The chat has gone on since, or has begun anew.
    const now = new Map(getSessionMessages(sessionId).map((message) => [message.id, message]))
    const before = messages.flatMap((message) =>
      cleared.has(message.id) ? message : (now.get(message.id) ?? []),
    )
    for (const { id } of messages) now.delete(id)
    replaceSessionMessages(sessionId, [...before, ...now.values()])
    ownPlans.forEach(restorePlan)
    tasks.forEach(addTask)
    replaceSessionPendingMessages(sessionId, [
      ...waiting.filter(isOwn),
      ...getPendingSessionMessages(sessionId),
    ])
  }
}
