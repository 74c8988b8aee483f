/** A plan is carried out once every task that its agent has made of it is done. Without any, nobody knows. */
import { answersChat } from '../../../stores/chat/session.ts'
import { usePlanStore } from '../../../stores/plan-store.ts'
import { isOfChat } from '../../../stores/task/lists.ts'
import { useTaskStore } from '../../../stores/task-store.ts'
import type { RunStep } from '../run-steps.ts'

export const noteCompletion: RunStep = {
  follow:
    ({ session }) =>
    () => {
      const { getPlanBySession, completePlan } = usePlanStore.getState()
      const plan = getPlanBySession(session.id)
      if (plan?.status !== 'implementing' || answersChat(session)) return
      const tasks = useTaskStore
        .getState()
        .getTasksBySession(session.id)
        .filter((task) => !isOfChat(task))
      // Those of the planning itself were done before it began.
      const hasOwn = tasks.some(({ updatedAt }) => updatedAt >= plan.updatedAt)
      if (hasOwn && tasks.every(({ status }) => status === 'completed')) completePlan(plan.id)
    },
}
