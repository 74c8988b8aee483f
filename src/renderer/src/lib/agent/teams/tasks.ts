/** Who works on which task of the team's board. */
import type { Team, TeamTask } from '../../../stores/team/teams.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { teamEvents } from './events.ts'

export const getTeam = (sessionId: string | undefined): Team | null =>
  useTeamStore.getState().getSessionTeam(sessionId)

export const findTask = (sessionId: string | undefined, taskId: string | null): TeamTask | undefined =>
  getTeam(sessionId)?.tasks.find(({ id }) => id === taskId)

/** The first task that nobody works on and that waits for no other. */
export function findNextClaimableTask(sessionId: string | undefined): TeamTask | undefined {
  const tasks = getTeam(sessionId)?.tasks ?? []
  const isDone = (taskId: string) => tasks.some(({ id, status }) => id === taskId && status === 'completed')
  return tasks.find(
    ({ status, owner, dependsOn }) => status === 'pending' && !owner && dependsOn.every(isDone),
  )
}

/** Takes effect within the call, so that no task is given away twice. */
export function claimTask(sessionId: string | undefined, taskId: string, owner: string): void {
  teamEvents.emit({ type: 'team_task_update', sessionId, taskId, patch: { status: 'in_progress', owner } })
}

export const describeTask = ({ subject, description }: TeamTask): string =>
  `Work on the following task:\n**Subject:** ${subject}\n**Description:** ${description}`
