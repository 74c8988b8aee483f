/**
 * The user's decision about a plan goes to its agent as a message, in the user's language: it stands in the conversation as
 * his.
 */
import { texts } from '../../../locales/texts.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { type Plan, usePlanStore } from '../../../stores/plan-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { sendMessage } from '../send-message.ts'
import { isPlanModeOn } from './plan-mode.ts'
import { extractPlanSummaryItems } from './plan-summary.ts'

const say = texts.getFixedT(null, 'tavrin', 'plan.message')

/**
 * Has the agent carry out the plan. Answers false when nothing was sent: the user has been told why, and the plan is
 * unchanged.
 */
export async function sendImplementPlan(planId: string): Promise<boolean> {
  const plan = usePlanStore.getState().plans[planId]
  if (!plan) return false
  const summary = extractPlanSummaryItems(plan).map((item) => `- ${item}`)
  const lines = [
    say('implement', { title: plan.title }),
    ...(summary.length ? [say('summary'), ...summary] : []),
    say('begin'),
  ]
  return sendOrUndo(plan, lines, () => {
    usePlanStore.getState().startImplementing(planId)
    useUIStore.getState().exitPlanMode()
    useUIStore.getState().setRightPanelTab('steps')
  })
}

/** Answers as `sendImplementPlan` does. */
export async function sendPlanRevision(planId: string, feedback: string): Promise<boolean> {
  const plan = usePlanStore.getState().plans[planId]
  if (!plan) return false
  const lines = [
    say('rejected', { title: plan.title }),
    ...(feedback ? [say('feedback'), feedback] : []),
    say('revise'),
  ]
  return sendOrUndo(plan, lines, () => {
    usePlanStore.getState().rejectPlan(planId)
    useUIStore.getState().enterPlanMode()
  })
}

/** The run reads the plan and the mode when it begins, so both change first. */
async function sendOrUndo(plan: Plan, lines: string[], change: () => void): Promise<boolean> {
  const { id, sessionId, status } = plan
  const wasPlanning = isPlanModeOn(sessionId)
  change()
  if (await sendMessage(lines.join('\n'), [], undefined, sessionId)) return true
  usePlanStore.getState().updatePlan(id, { status })
  useChatStore.getState().setPlanMode(sessionId, wasPlanning)
  if (useChatStore.getState().activeSessionId === sessionId) useUIStore.getState().setRightPanelTab('plan')
  return false
}
