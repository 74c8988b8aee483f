/** The task lists of sessions, and the steps that change them. A task that does not change keeps its identity. */

export interface TaskItem {
  id: string
  sessionId: string
  planId?: string
  subject: string
  description: string
  /** What is shown while the task is under way: "Writing the tests". */
  activeForm?: string
  status: 'pending' | 'in_progress' | 'completed'
  owner: string | null
  /** Ids of tasks of the same session. */
  blocks: string[]
  blockedBy: string[]
  metadata?: Record<string, unknown>
  createdAt: number
  updatedAt: number
}

/**
 * Whether the task was made by an agent that answers a bot's chat. Such agents see only these tasks, and the owner's agents
 * see none of them.
 */
export const isOfChat = ({ metadata }: Pick<TaskItem, 'metadata'>): boolean => metadata?.ofChat === true

export interface TaskLists {
  /** The list on screen. */
  tasks: TaskItem[]
  /** Every list that was loaded or changed in this window, that on screen included. */
  tasksBySession: Record<string, TaskItem[]>
  currentSessionId: string | null
}

export function getList(lists: TaskLists, sessionId: string): TaskItem[] {
  return lists.currentSessionId === sessionId ? lists.tasks : (lists.tasksBySession[sessionId] ?? [])
}

export function setList(lists: TaskLists, sessionId: string, tasks: TaskItem[]): TaskLists {
  return {
    ...lists,
    tasks: lists.currentSessionId === sessionId ? tasks : lists.tasks,
    tasksBySession: { ...lists.tasksBySession, [sessionId]: tasks },
  }
}

export function showList(lists: TaskLists, sessionId: string): TaskLists {
  return { ...lists, currentSessionId: sessionId, tasks: lists.tasksBySession[sessionId] ?? [] }
}

/**
 * Removes a session's list. The session stays the current one, so that its next tasks are shown, and not those of another
 * agent.
 */
export function dropList(lists: TaskLists, sessionId: string): TaskLists {
  const { [sessionId]: _dropped, ...tasksBySession } = lists.tasksBySession
  return { ...lists, tasks: lists.currentSessionId === sessionId ? [] : lists.tasks, tasksBySession }
}

export function findTask(lists: TaskLists, id: string): TaskItem | undefined {
  return [lists.tasks, ...Object.values(lists.tasksBySession)].flat().find((task) => task.id === id)
}

/** With nothing on screen yet, the new task's list is shown. */
export function addTask(lists: TaskLists, task: TaskItem): TaskLists {
  if (!task.sessionId) return { ...lists, tasks: [...lists.tasks, task] }
  const changed = setList(lists, task.sessionId, [...getList(lists, task.sessionId), task])
  return lists.currentSessionId === null && !lists.tasks.length ? showList(changed, task.sessionId) : changed
}

export function replaceTask(lists: TaskLists, task: TaskItem): TaskLists {
  const tasks = getList(lists, task.sessionId).map((other) => (other.id === task.id ? task : other))
  return setList(lists, task.sessionId, tasks)
}

/** Also removes the links that other tasks have to this one. */
export function removeTask(lists: TaskLists, { id, sessionId }: TaskItem): TaskLists {
  const tasks = getList(lists, sessionId)
    .filter((task) => task.id !== id)
    .map((task) => {
      if (!task.blocks.includes(id) && !task.blockedBy.includes(id)) return task
      const isOther = (other: string) => other !== id
      return { ...task, blocks: task.blocks.filter(isOther), blockedBy: task.blockedBy.filter(isOther) }
    })
  return setList(lists, sessionId, tasks)
}
