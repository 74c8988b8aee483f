/** What the user decides about a plan goes to its agent as a message. */
import { useChatStore } from '../../../stores/chat-store.ts'
import { type Plan, usePlanStore } from '../../../stores/plan-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { sendMessage } from '../send-message.ts'
import { extractPlanSummaryItems } from './plan-summary.ts'

/** Answers false when nothing was sent: the user knows why, and the plan is what it was. */
export async function sendImplementPlan(planId: string): Promise<boolean> {
  const plan = usePlanStore.getState().plans[planId]
  if (!plan) return false
  usePlanStore.getState().startImplementing(planId)
  useUIStore.getState().exitPlanMode()
  useUIStore.getState().setRightPanelTab('steps')
  const summary = extractPlanSummaryItems(plan).map((item) => `- ${item}`)
  return sendOrUndo(plan, [
    `Please implement the plan: **${plan.title}**`,
    ...(summary.length ? ['Plan summary:', ...summary] : []),
    'Use the plan details provided earlier in the chat. Begin implementation step by step.',
  ])
}

/** As `sendImplementPlan`. */
export async function sendPlanRevision(planId: string, feedback: string): Promise<boolean> {
  const plan = usePlanStore.getState().plans[planId]
  if (!plan) return false
  usePlanStore.getState().rejectPlan(planId)
  useUIStore.getState().enterPlanMode()
  return sendOrUndo(plan, [
    `The plan **${plan.title}** was rejected.`,
    ...(feedback ? ['Feedback:', feedback] : []),
    'Please revise the plan accordingly. Provide the updated plan in chat, then call SavePlan with the full content and summary, and ExitPlanMode.',
  ])
}

/** The run reads the plan and the mode when it begins, so both have changed already. */
async function sendOrUndo({ id, sessionId, status }: Plan, lines: string[]): Promise<boolean> {
  if (await sendMessage(lines.join('\n'), [], undefined, sessionId)) return true
  usePlanStore.getState().updatePlan(id, { status })
  if (useChatStore.getState().activeSessionId === sessionId) useUIStore.getState().setRightPanelTab('plan')
  return false
}
