import type { NewPlan, PlanPatch, PlanRow } from '#shared/services/db.ts'
import { findAll, findOne, insert, run, update } from './query.ts'

export function listPlans(): PlanRow[] {
  return findAll('SELECT * FROM plans ORDER BY updated_at DESC')
}

export function getPlan(id: string): PlanRow | null {
  return findOne('SELECT * FROM plans WHERE id = ?', id)
}

/** The one that changed last. */
export function getPlanBySession(sessionId: string): PlanRow | null {
  return findOne('SELECT * FROM plans WHERE session_id = ? ORDER BY updated_at DESC LIMIT 1', sessionId)
}

export function createPlan(plan: NewPlan): void {
  insert('plans', {
    id: plan.id,
    session_id: plan.sessionId,
    title: plan.title,
    status: plan.status ?? 'drafting',
    file_path: plan.filePath,
    content: plan.content,
    spec_json: plan.specJson,
    created_at: plan.createdAt,
    updated_at: plan.updatedAt,
  })
}

export function updatePlan({ id, patch }: { id: string; patch: PlanPatch }): void {
  update('plans', id, {
    title: patch.title,
    status: patch.status,
    file_path: patch.filePath,
    content: patch.content,
    spec_json: patch.specJson,
    updated_at: patch.updatedAt,
  })
}

/** Its tasks stay, without a plan. */
export function deletePlan(id: string): void {
  run('DELETE FROM plans WHERE id = ?', id)
}
