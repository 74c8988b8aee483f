/** A plan is carried out once all tasks that its agent has made of it are done. Without tasks, nobody can tell. */
import { usePlanStore } from '../../../stores/plan-store.ts'
import { isOfChat } from '../../../stores/task/lists.ts'
import { useTaskStore } from '../../../stores/task-store.ts'
import type { RunStep } from '../run-steps.ts'
import { answersChat } from '../side.ts'

export const noteCompletion: RunStep = {
  follow: (run) => () => {
    const { getPlanBySession, completePlan } = usePlanStore.getState()
    const plan = getPlanBySession(run.sessionId)
    if (plan?.status !== 'implementing' || answersChat(run)) return
    const tasks = useTaskStore
      .getState()
      .getTasksBySession(run.sessionId)
      .filter((task) => !isOfChat(task))
    // Tasks that were last changed before the plan was begun belong to the planning.
    const hasOwn = tasks.some(({ updatedAt }) => updatedAt >= plan.updatedAt)
    if (hasOwn && tasks.every(({ status }) => status === 'completed')) completePlan(plan.id)
  },
}
