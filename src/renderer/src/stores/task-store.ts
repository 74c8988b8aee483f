/**
 * The task lists that agents keep for their sessions: the one on screen, and all that were seen before.
 * Memory changes at once; the database follows without anyone waiting.
 */
import { create } from 'zustand'
import { toRecord } from '#shared/columns.ts'
import { type TaskPatch, type TaskRow, taskColumns } from '#shared/stored-records.ts'
import { createBackgroundWriter, hasSession } from '../base/ipc/background-writes.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import {
  addTask,
  dropList,
  findTask,
  getList,
  removeTask,
  replaceTask,
  setList,
  showList,
  type TaskItem,
  type TaskLists,
} from './task/lists.ts'

type NewTaskItem = Omit<TaskItem, 'blocks' | 'blockedBy' | 'createdAt' | 'updatedAt'> & Partial<TaskItem>

export interface TaskActions {
  /** Shows what is remembered of the session's list at once, then what is stored. */
  loadTasksForSession(sessionId: string): Promise<void>
  addTask(task: NewTaskItem): TaskItem
  getTask(id: string): TaskItem | undefined
  updateTask(id: string, patch: Partial<TaskItem>): TaskItem | undefined
  /** Answers whether there was such a task. */
  deleteTask(id: string): boolean
  deleteSessionTasks(sessionId: string): void
  /** Takes the list off the screen. The tasks of all sessions stay in memory. */
  clearTasks(): void
  getTasks(): TaskItem[]
  getTasksBySession(sessionId: string): TaskItem[]
  /** Reads the session's tasks from the database, whether or not the session was ever shown. */
  readSessionTasks(sessionId: string): Promise<TaskItem[]>
}

export const useTaskStore = create<TaskLists & TaskActions>()((set, get) => {
  const writer = createBackgroundWriter('task', (id) => {
    const task = findTask(get(), id)
    return task && saveTask(task, getList(get(), task.sessionId).indexOf(task))
  })

  const updateRow = (id: string, patch: TaskPatch) =>
    writer.write(id, () => ipcClient.invoke('DbService.updateTask', { id, patch }))

  return {
    tasks: [],
    tasksBySession: {},
    currentSessionId: null,

    async loadTasksForSession(sessionId) {
      set((lists) => showList(lists, sessionId))
      // An agent may change the list while the answer is on its way. Then the database is asked again.
      const getKnown = () => get().tasksBySession[sessionId]
      const isUnsaved = ({ id }: TaskItem) => writer.getBehind().includes(id)
      try {
        let known: TaskItem[] | undefined
        let rows: TaskRow[]
        do {
          known = getKnown()
          if (known?.some(isUnsaved)) return
          rows = await ipcClient.invoke('DbService.listTasksBySession', sessionId)
        } while (getKnown() !== known || known?.some(isUnsaved))
        const tasks = rows.map(rowToTask)
        set((lists) => setList(lists, sessionId, tasks))
      } catch (error) {
        console.error('[TaskStore] Failed to load tasks for session:', error)
      }
    },

    addTask(task) {
      const now = Date.now()
      const stored: TaskItem = { blocks: [], blockedBy: [], createdAt: now, ...task, updatedAt: now }
      const sortOrder = getList(get(), stored.sessionId).length
      set((lists) => addTask(lists, stored))
      if (stored.sessionId) {
        writer.write(stored.id, () => ipcClient.invoke('DbService.createTask', { ...stored, sortOrder }))
      }
      return stored
    },

    getTask: (id) => findTask(get(), id),

    updateTask(id, patch) {
      const task = findTask(get(), id)
      if (!task) return undefined
      const updated = { ...task, ...patch, id, sessionId: task.sessionId, updatedAt: Date.now() }
      set((lists) => replaceTask(lists, updated))
      updateRow(id, { ...patch, updatedAt: updated.updatedAt })
      return updated
    },

    deleteTask(id) {
      const task = findTask(get(), id)
      if (!task) return false
      const before = getList(get(), task.sessionId)
      set((lists) => removeTask(lists, task))
      writer.remove(id, () => ipcClient.invoke('DbService.deleteTask', id))
      for (const [sortOrder, other] of getList(get(), task.sessionId).entries()) {
        const { blocks, blockedBy } = other
        if (other !== before[sortOrder]) updateRow(other.id, { sortOrder, blocks, blockedBy })
      }
      return true
    },

    deleteSessionTasks(sessionId) {
      set((lists) => dropList(lists, sessionId))
      writer.remove(sessionId, async () => {
        // When the deletion is tried again, the session may have new tasks, which must stay.
        if (!getList(get(), sessionId).length) {
          await ipcClient.invoke('DbService.deleteTasksBySession', sessionId)
        }
      })
    },

    clearTasks: () => set({ tasks: [], currentSessionId: null }),
    getTasks: () => get().tasks,
    getTasksBySession: (sessionId) => getList(get(), sessionId),
    readSessionTasks: async (sessionId) =>
      (await ipcClient.invoke('DbService.listTasksBySession', sessionId)).map(rowToTask),
  }
})

async function saveTask(task: TaskItem, sortOrder: number): Promise<unknown> {
  // A run may outlive its session, whose tasks are then no longer stored.
  if (!(await hasSession(task.sessionId))) return
  if (!(await ipcClient.invoke('DbService.getTask', task.id))) {
    return ipcClient.invoke('DbService.createTask', { ...task, sortOrder })
  }
  const patch = { ...task, sortOrder }
  return ipcClient.invoke('DbService.updateTask', { id: task.id, patch })
}

function rowToTask(row: TaskRow): TaskItem {
  const { blocks = [], blockedBy = [], owner = null, sortOrder: _place, ...task } = toRecord(taskColumns, row)
  return { ...task, blocks, blockedBy, owner, status: row.status as TaskItem['status'] }
}
