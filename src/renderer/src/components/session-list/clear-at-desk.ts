import { getPendingSessionMessages, replaceSessionPendingMessages } from '../../lib/agent/pending-messages.ts'
import { isAnsweringChat, stopRun } from '../../lib/agent/runs.ts'
import { listAtDesk } from '../../lib/agent/side.ts'
import { readWholeSession } from '../../lib/session-export/whole-session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'
import { isOfChat } from '../../stores/task/lists.ts'
import { useTaskStore } from '../../stores/task-store.ts'

/**
 * Clears what a bot's owner has said and begun in its conversation, and nothing that was said in the chat or is done for it.
 * Gives a function that brings all of it back to its place, or undefined when the conversation is gone.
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
    // Only the cleared messages come from the copy. Those of the chat are read again, since more may have arrived or some
    // may be gone by now.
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
