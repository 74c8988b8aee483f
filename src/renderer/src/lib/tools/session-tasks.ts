/** The session's own task list, as the task tools work on it. */
import { nanoid } from 'nanoid'
import { isObject } from '../../base/api/wire-json.ts'
import { isOfChat, type TaskItem } from '../../stores/task/lists.ts'
import { useTaskStore } from '../../stores/task-store.ts'
import type { TaskBoard, TaskInput } from './task-board.ts'
import type { ToolContext } from './tool-types.ts'

/**
 * As `unknown[]` the list can be asked about any value, while `satisfies` still checks its
 * entries. "deleted" is not among them, since `update` treats it as a removal and not as a status.
 */
const STATUSES: unknown[] = ['pending', 'in_progress', 'completed'] satisfies TaskItem['status'][]

/**
 * The task list of a session. Without one, `list` gives the tasks on screen, `get` and `update` find any task in memory, and
 * `create` fails.
 */
export function createSessionTasks({ sessionId, bot }: Pick<ToolContext, 'sessionId' | 'bot'>): TaskBoard {
  const { addTask, getTask, getTasks, getTasksBySession, updateTask, deleteTask } = useTaskStore.getState()
  const isForChat = bot !== undefined
  // In a session, the owner and the people in a bot's chat each see only the tasks of their own
  // side, told apart by the mark that `markSide` sets.
  const getAll = () =>
    sessionId === undefined
      ? getTasks()
      : getTasksBySession(sessionId).filter((task) => isOfChat(task) === isForChat)
  // Goes through `getAll` in a session, so the id of a task from another session or the other side
  // counts as not found.
  const find = (id: string) =>
    sessionId === undefined ? getTask(id) : getAll().find((task) => task.id === id)

  /** The task's new links in one direction; the tasks at their other ends are linked back at once. */
  const link = (task: TaskItem, ids: unknown[], there: Link, back: Link): string[] => {
    // Stores the far ends at once but only returns the near one, which the caller puts into its
    // patch. When A gets `addBlocks: ["B"]`, B's `blockedBy` gains A here, and ["B"] comes back
    // for A's `blocks`. An id without a task is kept in the list, with nothing to link back.
    const added = ids.map(String)
    for (const id of added) {
      const other = find(id)
      if (other) updateTask(other.id, { [back]: union(other[back], [task.id]) })
    }
    return union(task[there], added)
  }

  return {
    create({ subject, description, activeForm, metadata }) {
      if (sessionId === undefined) throw new Error('No active session context for TaskCreate.')
      const task = addTask({
        id: nanoid(8),
        sessionId,
        subject: toText(subject) ?? '',
        description: toText(description) ?? '',
        activeForm: toText(activeForm),
        status: 'pending',
        owner: null,
        metadata: markSide(isObject(metadata) ? metadata : undefined, isForChat),
      })
      return { success: true, task_id: task.id, subject: task.subject }
    },

    get(taskId) {
      const task = find(taskId)
      if (!task) return undefined
      const { id, subject, description, status, owner, activeForm, blocks, blockedBy, metadata } = task
      return { id, subject, description, status, owner, activeForm, blocks, blockedBy, metadata }
    },

    update(taskId, input) {
      const task = find(taskId)
      if (!task) return undefined
      // Returns before the patch is built, so other fields sent along with a deletion have no
      // effect.
      if (input.status === 'deleted') {
        deleteTask(taskId)
        return { success: true, task_id: taskId, deleted: true }
      }
      const patch: Partial<TaskItem> = {}
      // A status outside the list is dropped silently, and the other fields still apply.
      if (STATUSES.includes(input.status)) patch.status = input.status as TaskItem['status']
      for (const field of ['subject', 'description', 'activeForm', 'owner'] as const) {
        // Null counts as not given and leaves the field alone; an empty string is stored.
        const text = toText(input[field])
        if (text !== undefined) patch[field] = text
      }
      if (Array.isArray(input.addBlocks)) patch.blocks = link(task, input.addBlocks, 'blocks', 'blockedBy')
      if (Array.isArray(input.addBlockedBy)) {
        patch.blockedBy = link(task, input.addBlockedBy, 'blockedBy', 'blocks')
      }
      if (isObject(input.metadata)) {
        // Merges key by key, and null removes a key: { a: 1, b: 2 } with { b: null } leaves { a: 1
        // }.
        const merged = Object.entries({ ...task.metadata, ...input.metadata })
        const left = Object.fromEntries(merged.filter(([, value]) => value !== null))
        patch.metadata = markSide(left, isForChat)
      }
      updateTask(taskId, patch)
      return { success: true, task_id: taskId, updated: patch }
    },

    list() {
      const all = getAll()
      // A blocker that is not in this list has no status here, so it still counts as open. Only
      // completed ones vanish from the answer, while the stored links stay.
      const isOpen = (id: string) => all.find((task) => task.id === id)?.status !== 'completed'
      const tasks = all.map(({ id, subject, status, owner, blockedBy }) => {
        return { id, subject, status, owner, blockedBy: blockedBy.filter(isOpen) }
      })
      return { mode: 'standalone', total: tasks.length, tasks }
    },
  }
}

/** Sets for which side of a bot's conversation the task is, whatever the model has given. */
function markSide(metadata: TaskItem['metadata'], isForChat: boolean): TaskItem['metadata'] {
  // The mark comes last, so it overrides an `ofChat` from the model. On the owner's side the key
  // is removed instead, and metadata that was undefined stays so.
  if (isForChat) return { ...metadata, ofChat: true }
  const { ofChat: _side, ...rest } = metadata ?? {}
  return metadata && rest
}

type Link = 'blocks' | 'blockedBy'

/**
 * Keeps the order and drops repeats: ["a", "b"] with ["b", "c"] gives ["a", "b", "c"].
 */
function union(ids: string[], added: string[]): string[] {
  return [...new Set([...ids, ...added])]
}

function toText(value: TaskInput[string]): string | undefined {
  return value === undefined || value === null ? undefined : String(value)
}
