import type { NewTask, TaskPatch, TaskRow } from '#shared/services/db.ts'
import { findAll, findOne, insert, run, update } from './query.ts'

export function listTasksBySession(sessionId: string): TaskRow[] {
  return findAll('SELECT * FROM tasks WHERE session_id = ? ORDER BY sort_order', sessionId)
}

export function getTask(id: string): TaskRow | null {
  return findOne('SELECT * FROM tasks WHERE id = ?', id)
}

export function createTask(task: NewTask): void {
  insert('tasks', {
    id: task.id,
    session_id: task.sessionId,
    plan_id: task.planId,
    subject: task.subject,
    description: task.description,
    active_form: task.activeForm,
    status: task.status ?? 'pending',
    owner: task.owner,
    blocks: JSON.stringify(task.blocks ?? []),
    blocked_by: JSON.stringify(task.blockedBy ?? []),
    metadata: asJson(task.metadata),
    sort_order: task.sortOrder,
    created_at: task.createdAt,
    updated_at: task.updatedAt,
  })
}

export function updateTask({ id, patch }: { id: string; patch: TaskPatch }): void {
  update('tasks', id, {
    subject: patch.subject,
    description: patch.description,
    active_form: patch.activeForm,
    status: patch.status,
    owner: patch.owner,
    blocks: asJson(patch.blocks),
    blocked_by: asJson(patch.blockedBy),
    metadata: asJson(patch.metadata),
    sort_order: patch.sortOrder,
    updated_at: patch.updatedAt,
  })
}

export function deleteTask(id: string): void {
  run('DELETE FROM tasks WHERE id = ?', id)
}

export function deleteTasksBySession(sessionId: string): void {
  run('DELETE FROM tasks WHERE session_id = ?', sessionId)
}

/** Null stays null and undefined stays undefined, since a patch tells them apart. */
function asJson(value: object | null | undefined): string | null | undefined {
  return value && JSON.stringify(value)
}
