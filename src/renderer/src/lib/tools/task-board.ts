export type TaskInput = Record<string, unknown>

/** Answers are what the model reads; nothing stands for a task that is not there. */
export interface TaskBoard {
  create(input: TaskInput): object
  get(taskId: string): object | undefined
  update(taskId: string, input: TaskInput): object | undefined
  list(): object
}
