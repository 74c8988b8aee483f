import { type PlanStatus, usePlanStore } from '../../../stores/plan-store.ts'
import { extractPlanSummaryItems } from './plan-summary.ts'

const PINNED: PlanStatus[] = ['approved', 'implementing']

/**
 * The plan that the agent is about to carry out or is at work on, with its whole text: what the agent said about it may have
 * been summed up since, and no tool gives it back.
 */
export function describePinnedPlan(sessionId: string): string[] {
  const plan = usePlanStore.getState().getPlanBySession(sessionId)
  if (!plan || !PINNED.includes(plan.status)) return []
  const summary = extractPlanSummaryItems(plan).map((item) => `- ${item}`)
  return [
    [
      '[Pinned Plan Context — DO NOT compress or discard]',
      '',
      `Active plan: ${plan.title}`,
      ...(summary.length ? ['Summary:', ...summary] : []),
      ...(plan.content?.trim() ? ['', plan.content.trim()] : []),
    ].join('\n'),
  ]
}
