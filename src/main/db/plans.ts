/*
 * Keeps plans in their table through the helpers of query.ts, which bind each value to a
 * placeholder. Reads give whole rows, with the last changed plan first where there may be several.
 */
import { toColumns, toPatch } from '#shared/columns.ts'
import { type NewPlan, type PlanPatch, type PlanRow, planColumns } from '#shared/stored-records.ts'
import { findAll, findOne, insert, run, update } from './query.ts'

export function listPlans(): PlanRow[] {
  return findAll('SELECT * FROM plans ORDER BY updated_at DESC')
}

export function getPlan(id: string): PlanRow | null {
  return findOne('SELECT * FROM plans WHERE id = ?', id)
}

/** The session's plan that changed last. */
export function getPlanBySession(sessionId: string): PlanRow | null {
  return findOne('SELECT * FROM plans WHERE session_id = ? ORDER BY updated_at DESC LIMIT 1', sessionId)
}

export function createPlan(plan: NewPlan): void {
  // The status stands after the spread, so it wins. Left undefined, it would be stored as NULL,
  // which the column refuses.
  insert('plans', { ...toColumns(planColumns, plan), status: plan.status ?? 'drafting' })
}

export function updatePlan({ id, patch }: { id: string; patch: PlanPatch }): void {
  update('plans', id, toPatch(planColumns, patch))
}

/** The plan's tasks stay, without a plan. */
export function deletePlan(id: string): void {
  run('DELETE FROM plans WHERE id = ?', id)
}
