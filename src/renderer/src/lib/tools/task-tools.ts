/** Agents keep a list of what is to be done, and the user sees it. */
import { failure } from '../../base/ipc/or-failed.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { defineTool, text } from './define-tool.ts'
import { createSessionTasks } from './session-tasks.ts'
import type { TaskBoard, TaskInput } from './task-board.ts'
import { findTeamBoard } from './team-tasks.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

/**
 * Gives undefined when this kind of board does not apply to the run, so that the next one in the
 * list counts.
 */
type FindTaskBoard = (context: ToolContext) => TaskBoard | undefined

/** Where a run keeps its tasks: on the team's board if there is a team, else in the session's own list. */
const taskBoards: FindTaskBoard[] = [findTeamBoard, createSessionTasks]

export function registerTaskTools(registry: ToolRegistry): void {
  for (const handler of taskHandlers) registry.register(handler)
}

/**
 * The schema of a list of task ids. It asks for strings, but a model may send something else, so
 * the boards have to check what arrives.
 */
const ids = (description: string) => ({ type: 'array', items: { type: 'string' }, description })
const ACTIVE_FORM = text('Present continuous form shown in spinner when in_progress (e.g., "Running tests")')

/**
 * "deleted" is offered as a status although it stands for an action: a board's update answers it
 * with `deleted: true`. The type is unknown[] so that `includes` accepts whatever the model has
 * sent.
 */
const STATUSES: unknown[] = ['pending', 'in_progress', 'completed', 'deleted']

/** A note for an unknown status, such as "done": without it, the agent would believe that the status has changed. */
const noteUnknown = (status: unknown) =>
  status === undefined || status === null || STATUSES.includes(status)
    ? undefined
    : {
        note: `There is no status "${status}", so that of the task has not changed. Use one of ${STATUSES.join(', ')}.`,
      }

/**
 * The array is built while the module loads. `defineTaskTool` may stand below it because function
 * declarations are hoisted, but constants used in the schemas, such as `ids` and `ACTIVE_FORM`,
 * must stand above.
 */
const taskHandlers: ToolHandler[] = [
  defineTaskTool(
    'TaskCreate',
    'Create a task for the current session. Use this to track progress on complex multi-step work. Tasks are displayed in the Steps panel.',
    {
      subject: text('A brief title for the task'),
      description: text('A detailed description of what needs to be done'),
      activeForm: ACTIVE_FORM,
      metadata: { type: 'object', description: 'Arbitrary metadata to attach to the task' },
    },
    ['subject', 'description'],
    (board, input) => board.create(input),
    { forTeammates: 'never' },
  ),
  defineTaskTool(
    'TaskGet',
    'Retrieve a task by its ID to see full details including description and dependencies.',
    { taskId: text('The ID of the task to retrieve') },
    ['taskId'],
    (board, { taskId }) => board.get(String(taskId)),
  ),
  defineTaskTool(
    'TaskUpdate',
    'Update a task: change status, subject, description, owner, or manage dependencies. Set status to "deleted" to permanently remove a task.',
    {
      taskId: text('The ID of the task to update'),
      subject: text('New subject for the task'),
      description: text('New description for the task'),
      activeForm: ACTIVE_FORM,
      status: {
        type: 'string',
        enum: STATUSES,
        description: 'New status for the task',
      },
      addBlocks: ids('Task IDs that this task blocks'),
      addBlockedBy: ids('Task IDs that block this task'),
      owner: text('New owner for the task'),
      metadata: {
        type: 'object',
        description: 'Metadata keys to merge into the task. Set a key to null to delete it.',
      },
    },
    ['taskId'],
    (board, { taskId, ...input }) => {
      // The id is split off, so the board receives only the changes.
      const answer = board.update(String(taskId), input)
      // An undefined answer must pass through unchanged, since `ask` turns it into the "not found"
      // error. With status "done" and a new subject, the subject is changed and the note is added
      // beside the result; for a known status, spreading undefined adds nothing.
      return answer && { ...answer, ...noteUnknown(input.status) }
    },
  ),
  defineTaskTool(
    'TaskList',
    'List all tasks in the current session with their status, owner, and dependencies.',
    {},
    undefined,
    (board) => board.list(),
  ),
]

/**
 * Makes a tool of a function that works on a board, so that the four tools need not know whether a
 * team or a session keeps the tasks.
 */
function defineTaskTool(
  name: string,
  description: string,
  properties: Record<string, object>,
  required: string[] | undefined,
  run: (board: TaskBoard, input: TaskInput) => object | undefined,
  traits?: Partial<ToolHandler>,
): ToolHandler {
  const ask = (input: TaskInput, context: ToolContext) => {
    // The board is looked up anew for each call, so a team created between two calls is used from
    // the next one on. All finders are called, even when the first has found something; their
    // order decides which board wins.
    const board = taskBoards.map((find) => find(context)).find((found) => found)
    const answer = board && run(board, input)
    // Having no board and having no such task end alike. Thrown errors reach the model as `error`.
    if (!answer) throw failure('noTask', `Task "${input.taskId}" not found`)
    return answer
  }
  // These notes belong to the conversation, so the tools stay available while an agent plans. `as
  // const` keeps "always" and the group as literal types, which ToolHandler demands. `traits` is
  // spread after them and can override them.
  const shared = { isReadOnly: true, forStrangers: 'always', group: 'taskManagement' } as const
  return defineTool(name, description, properties, required, ask, { ...shared, ...traits })
}
