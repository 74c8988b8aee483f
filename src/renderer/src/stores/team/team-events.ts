/** One team, step by step. An event that changes nothing gives back the same team. */
import { limitToolCall } from '../agent/tool-call-limits.ts'
import type { ToolCallState } from '../agent/tool-calls.ts'
import type { Team, TeamEvent, TeamMember, TeamTask } from './teams.ts'

/** What happens to a team at work; its start and its end concern the list of teams. */
export type TeamWorkEvent = Exclude<TeamEvent, { type: 'team_start' | 'team_end' }>

export function applyTeamEvent(team: Team, event: TeamWorkEvent): Team {
  switch (event.type) {
    case 'team_member_add': {
      const { id, name } = event.member
      const hasName = (member: TeamMember) => member.name === name && member.status !== 'stopped'
      if (team.members.some((member) => member.id === id || hasName(member))) return team
      return { ...team, members: [...team.members, limitMember(event.member)] }
    }
    case 'team_member_update':
      return change(team, 'members', event.memberId, limitMember(event.patch))
    case 'team_member_remove': {
      const members = team.members.filter(({ id }) => id !== event.memberId)
      return members.length === team.members.length ? team : { ...team, members }
    }
    case 'team_task_add':
      if (team.tasks.some(({ id }) => id === event.task.id)) return team
      return { ...team, tasks: [...team.tasks, event.task] }
    case 'team_task_update': {
      const { taskId, patch } = event
      const isReopened = patch.status !== undefined && patch.status !== 'completed'
      // Two agents may work on one task: once it is completed, the later one does not open it again.
      if (isReopened && team.tasks.some(({ id, status }) => id === taskId && status === 'completed'))
        return team
      return change(team, 'tasks', taskId, patch)
    }
    case 'team_message':
      return { ...team, messages: [...team.messages, event.message] }
    default:
      return event satisfies never
  }
}

function change(team: Team, list: 'members', id: string, patch: Partial<TeamMember>): Team
function change(team: Team, list: 'tasks', id: string, patch: Partial<TeamTask>): Team
function change(team: Team, list: 'members' | 'tasks', id: string, patch: object): Team {
  const items: { id: string }[] = team[list]
  const index = items.findIndex((item) => item.id === id)
  const item = items[index]
  if (!item || Object.entries(patch).every(([field, value]) => Object.is(item[field as 'id'], value)))
    return team
  return { ...team, [list]: items.with(index, { ...item, ...patch }) }
}

const limitedCalls = new WeakMap<ToolCallState, ToolCallState>()

/** Each change of one call brings all calls of the member again. Those that stayed the same are not shortened again. */
function limitMember<Member extends Partial<TeamMember>>(member: Member): Member {
  if (!member.toolCalls) return member
  const toolCalls = member.toolCalls.map((call) => {
    const limited = limitedCalls.get(call) ?? limitToolCall(call)
    limitedCalls.set(call, limited)
    return limited
  })
  return { ...member, toolCalls }
}
