export type TaskInput = Record<string, unknown>

/**
 * What the task tools need from a list of tasks. The model reads the results; undefined means that there is no such task.
 */
export interface TaskBoard {
  create(input: TaskInput): object
  get(taskId: string): object | undefined
  update(taskId: string, input: TaskInput): object | undefined
  list(): object
}
