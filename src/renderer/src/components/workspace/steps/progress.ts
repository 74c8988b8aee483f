/**
 * Counts the completed tasks and rounds their share: 2 of 3 give 67, and an empty list gives 0
 * instead of dividing by zero.
 */
export interface TaskState {
  status: string
}

export function progressOf(tasks: TaskState[]) {
  const total = tasks.length
  const completed = tasks.filter(({ status }) => status === 'completed').length
  return { total, completed, percent: total ? Math.round((completed / total) * 100) : 0 }
}
