/*
 * Stores and reads the tasks of a session, one statement for each call and without a transaction
 * of its own. New tasks get their defaults here, before `taskColumns` turns them into columns.
 */
import { toColumns, toPatch } from '#shared/columns.ts'
import { type NewTask, type TaskPatch, type TaskRow, taskColumns } from '#shared/stored-records.ts'
import { findAll, findOne, insert, run, update } from './query.ts'

export function listTasksBySession(sessionId: string): TaskRow[] {
  return findAll('SELECT * FROM tasks WHERE session_id = ? ORDER BY sort_order', sessionId)
}

export function getTask(id: string): TaskRow | null {
  return findOne('SELECT * FROM tasks WHERE id = ?', id)
}

export function createTask(task: NewTask): void {
  const { status = 'pending', blocks, blockedBy } = task
  const lists = { blocks: blocks ?? [], blockedBy: blockedBy ?? [] }
  // The defaults stand behind `...task`, or its missing lists would overwrite them. A null list
  // becomes an empty one, while a status is filled in only when undefined.
  insert('tasks', toColumns(taskColumns, { ...task, status, ...lists }))
}

/** A task stays with its plan, whatever the patch says. */
export function updateTask({ id, patch }: { id: string; patch: TaskPatch }): void {
  // Behind the spread, `plan_id` wins over one in the patch.
  update('tasks', id, { ...toPatch(taskColumns, patch), plan_id: undefined })
}

export function deleteTask(id: string): void {
  run('DELETE FROM tasks WHERE id = ?', id)
}

export function deleteTasksBySession(sessionId: string): void {
  run('DELETE FROM tasks WHERE session_id = ?', sessionId)
}
