/** Collects what begins unasked, such as bots and jobs, so that it takes nothing from the start that the user waits for. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Task } from './host.ts'

export function createAfterStart() {
  /** Undefined once the tasks have begun; what is added later begins at once. */
  let waiting: Task[] | undefined = []
  let isEnding = false

  const begin = async (task: Task) => {
    if (isEnding) return
    try {
      await task()
    } catch (error) {
      console.error('[Main] What should begin after the start has failed:', error)
    }
  }

  return {
    afterStart(task: Task): void {
      if (waiting) waiting.push(task)
      else void begin(task)
    },

    async beginTasks(): Promise<void> {
      const tasks = waiting ?? []
      waiting = undefined
      for (const task of tasks) {
        // Requests of the window are served between two tasks.
        await nextTurn()
        void begin(task)
      }
    },

    /** Called when the application quits: tasks that have not begun by then never do. */
    dropTasks(): void {
      isEnding = true
    },
  }
}
