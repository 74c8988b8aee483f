/**
 * Teammates from their call to their report. Each works on one task and then stops; whoever ends makes room for the
 * next one, and for a worker that takes up another task of the board.
 */
import { nanoid } from 'nanoid'
import { errorMessage } from '#shared/error-message.ts'
import type { TeamMember } from '../../../stores/team/teams.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { isPlanning } from '../plans/plan-mode.ts'
import { reportToLead } from './completion-report.ts'
import { teamEvents } from './events.ts'
import { openInbox } from './inbox.ts'
import { claimTask, describeTask, findNextClaimableTask, findTask } from './tasks.ts'
import { isAtWork, type TeamContext } from './team-context.ts'
import { type Assignment, type WorkDone, workOnAssignment } from './teammate-loop.ts'

export interface TeammateCall {
  name: string
  prompt: string
  taskId?: string | undefined
  model?: string | undefined
}

/** Returns at once; the teammate begins as soon as the team has a place for it. */
export function callTeammate(team: TeamContext, { name, prompt, taskId, model }: TeammateCall): TeamMember {
  const { sessionId, limiter } = team
  const member: TeamMember = {
    id: nanoid(),
    name,
    model: model || 'default',
    status: limiter.activeCount < limiter.maxConcurrent ? 'idle' : 'waiting',
    currentTaskId: taskId ?? null,
    iteration: 0,
    toolCalls: [],
    streamingText: '',
    startedAt: Date.now(),
    completedAt: null,
  }
  teamEvents.emit({ type: 'team_member_add', sessionId, member })
  if (taskId) claimTask(sessionId, taskId, name)
  void letWork(team, member, prompt)
  return member
}

async function letWork(team: TeamContext, member: TeamMember, prompt: string): Promise<void> {
  // The rights of the call are taken now: by the time that there is a place, another run of the lead may have called for
  // help with others.
  const { sessionId, limiter, teammates, toolContext } = team
  const stop = new AbortController()
  const { signal } = stop
  teammates.set(member.id, stop)
  const inbox = openInbox(sessionId, member.name)
  let done: WorkDone = { reason: 'error', iterations: 0, toolCalls: 0, hasCompletedTask: false, output: '' }
  let taskId = member.currentTaskId
  try {
    await limiter.run(async () => {
      // The teammate was asked to stop while it waited for a place. A task that it took up now would be left undone.
      if (inbox.isAskedToStop()) {
        done.reason = 'shutdown'
        return
      }
      const assignment = { ...assign(toolContext, member, prompt), inbox, signal }
      taskId = assignment.taskId
      done = await workOnAssignment(toolContext, assignment)
    }, signal)
  } catch (error) {
    done.error = errorMessage(error)
  }
  if (signal.aborted) done = { ...done, reason: 'aborted', error: undefined }
  if (done.error) console.error(`[Teammate ${member.name}]`, done.error)
  inbox.close()
  teammates.delete(member.id)
  teamEvents.emit({
    type: 'team_member_update',
    sessionId,
    memberId: member.id,
    patch: { status: 'stopped', completedAt: Date.now(), ...(done.error && { error: done.error }) },
  })
  // The lead also gets a report when the user has stopped this teammate alone, since it waits for one.
  if (!signal.aborted || isAtWork(team))
    reportToLead(sessionId, { name: member.name, taskId, done, unread: inbox.listUnread() })
  scheduleNextTask(team)
}

/** Without a task of its own, a teammate takes the next one from the board. */
function assign(
  toolContext: ToolContext,
  member: TeamMember,
  prompt: string,
): Pick<Assignment, 'member' | 'prompt' | 'leadsWords' | 'taskId'> {
  const { sessionId } = toolContext
  const task = member.currentTaskId ? undefined : findOpenTask(toolContext)
  if (!task) {
    const own = findTask(sessionId, member.currentTaskId)
    const begin = prompt || (own ? describeTask(own) : '')
    return { member, prompt: begin, leadsWords: prompt, taskId: member.currentTaskId }
  }
  claimTask(sessionId, task.id, member.name)
  const patch = { currentTaskId: task.id }
  teamEvents.emit({ type: 'team_member_update', sessionId, memberId: member.id, patch })
  return {
    member,
    prompt: `${describeTask(task)}\n\nAdditional context from lead:\n${prompt}`,
    leadsWords: prompt,
    taskId: task.id,
  }
}

/**
 * A teammate that helps with a plan takes no task: it may change nothing, and would complete the task without having done
 * it.
 */
const findOpenTask = (toolContext: ToolContext) =>
  isPlanning(toolContext) ? undefined : findNextClaimableTask(toolContext.sessionId)

function scheduleNextTask(team: TeamContext): void {
  const { limiter, toolContext } = team
  if (!isAtWork(team) || limiter.activeCount >= limiter.maxConcurrent) return
  const task = findOpenTask(toolContext)
  if (task) callTeammate(team, { name: `worker-${nanoid(4)}`, prompt: '', taskId: task.id })
}
