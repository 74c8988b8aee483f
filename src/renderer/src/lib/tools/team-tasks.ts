/** The board of the team at work, on which the task tools of its lead and its members all work. */
import { nanoid } from 'nanoid'
import { findOwner } from '../../stores/team/task-state.ts'
import type { TeamTask } from '../../stores/team/teams.ts'
import { teamEvents } from '../agent/teams/events.ts'
import { findTask, getTeam } from '../agent/teams/tasks.ts'
import type { TaskBoard } from './task-board.ts'
import type { ToolContext } from './tool-types.ts'

/**
 * Given with a new task when the team has members and all of them have stopped.
 */
const NOBODY =
  'Nobody is at work, so nobody takes this task by himself. Call a teammate for it with its task_id, or do it yourself.'

/**
 * "deleted" is missing because `update` deals with it before it looks here. `satisfies` lets the
 * type check reject a word that is no status of a team's task.
 */
const STATUSES: unknown[] = ['pending', 'in_progress', 'completed'] satisfies TeamTask['status'][]

/**
 * Without a team this gives undefined, and the session's own list is used. The board reads from
 * the team found here, but changes nothing in it directly: each change goes out as a team event
 * with the session's id.
 */
export function findTeamBoard({ sessionId, teammate }: ToolContext): TaskBoard | undefined {
  const team = getTeam(sessionId)
  if (!team) return undefined
  const change = (taskId: string, patch: Partial<TeamTask>) =>
    teamEvents.emit({ type: 'team_task_update', sessionId, taskId, patch })
  /** The tasks with these ids, each once and without the task itself. */
  const readOthers = (ids: unknown, taskId: string) =>
    Array.isArray(ids) ? team.tasks.filter(({ id }) => id !== taskId && ids.map(String).includes(id)) : []

  return {
    create({ subject, description, activeForm }) {
      // Subjects must match exactly, including capital letters. A repeated call gets the id of the
      // existing task, and its new description is not used.
      const existing = team.tasks.find((task) => task.subject === String(subject))
      if (existing) {
        const note = 'Task with this subject already exists, returning existing task.'
        return { success: true, task_id: existing.id, subject: existing.subject, note }
      }
      // Pending and without an owner, the task is open to whoever takes it. `activeForm` is left
      // out altogether when none was given.
      const task: TeamTask = {
        id: nanoid(8),
        subject: String(subject ?? ''),
        description: String(description ?? ''),
        status: 'pending',
        owner: null,
        dependsOn: [],
        ...(activeForm != null && { activeForm: String(activeForm) }),
      }
      teamEvents.emit({ type: 'team_task_add', sessionId, task })
      // A team without members gets no note: it is new, and its lead calls the members after making the tasks.
      const areAllDone = team.members.length > 0 && team.members.every(({ status }) => status === 'stopped')
      return {
        success: true,
        task_id: task.id,
        subject: task.subject,
        ...(areAllDone && { note: NOBODY }),
      }
    },

    get(taskId) {
      const task = findTask(sessionId, taskId)
      if (!task) return undefined
      const { id, subject, description, status, owner, activeForm, dependsOn } = task
      return { id, subject, description, status, owner, activeForm, dependsOn }
    },

    update(taskId, input) {
      const task = findTask(sessionId, taskId)
      if (!task) return undefined
      // Deleting sends an update, not a removal: the task becomes completed with "[deleted]" as
      // its report. This comes before the check on completed tasks, so those can be deleted as
      // well.
      if (input.status === 'deleted') {
        change(taskId, { status: 'completed', report: '[deleted]' })
        return { success: true, task_id: taskId, deleted: true }
      }
      const patch: Partial<TeamTask> = {}
      // An unknown status is left out of the patch while the other changes go ahead. The caller
      // adds the note about it.
      if (STATUSES.includes(input.status)) patch.status = input.status as TeamTask['status']
      // Completed is final, though other fields may still change. The check stands before the
      // first event, so a refused call changes nothing, not even other tasks.
      if (task.status === 'completed' && patch.status && patch.status !== 'completed')
        throw new Error(
          `Task "${taskId}" is already completed and cannot be reverted. Create a new task for what is left, and call a teammate for it with its task_id.`,
        )
      // A task whose teammate has stopped belongs to whoever goes on with it. If it is pending again it belongs to nobody,
      // and the next teammate takes it.
      if (task.status === 'in_progress' && (findOwner(team, task)?.status ?? 'stopped') === 'stopped') {
        // If "ann" has stopped and "bob" sets her task to in_progress, it becomes his; a call by
        // the session's own agent makes it the lead's. An owner named in the input still wins, as
        // it is written afterwards.
        if (patch.status === 'in_progress') patch.owner = teammate?.name ?? 'lead'
        if (patch.status === 'pending') patch.owner = null
      }
      // Null and undefined leave a field as it is, so null does not clear the owner. An empty
      // string is taken as given.
      for (const field of ['subject', 'description', 'activeForm', 'owner'] as const)
        if (input[field] != null) patch[field] = String(input[field])
      // A report is kept only if the same call sets the status to completed.
      if (input.report != null && patch.status === 'completed') patch.report = String(input.report)
      // Unknown ids and the task's own are dropped. If none remain, `dependsOn` stays out of the
      // patch.
      const blockers = readOthers(input.addBlockedBy, taskId)
      if (blockers.length) patch.dependsOn = dependOn(task, blockers)
      // Only `dependsOn` is stored, so "A blocks B" is written to B: its `dependsOn` gains A.
      for (const other of readOthers(input.addBlocks, taskId))
        change(other.id, { dependsOn: dependOn(other, [task]) })
      change(taskId, patch)
      return { success: true, task_id: taskId, updated: patch }
    },

    list() {
      // Descriptions are left out to keep the list short; `get` has them.
      const tasks = team.tasks.map(({ id, subject, status, owner, dependsOn }) => {
        return { id, subject, status, owner, dependsOn }
      })
      return { mode: 'team', team_name: team.name, total: tasks.length, tasks }
    },
  }
}

/**
 * Joins without repeats, earlier ids first: [a, b] and [b, c] give [a, b, c]. The result is a new
 * array, so the task's own stays untouched.
 */
const dependOn = ({ dependsOn }: TeamTask, others: TeamTask[]): string[] => [
  ...new Set([...dependsOn, ...others.map(({ id }) => id)]),
]
