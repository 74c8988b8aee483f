import type { Team, TeamMember, TeamTask } from './teams.ts'

/** The teammate that has a task; none when the team's lead does it. Of several with the same name, the latest counts. */
export const findOwner = ({ members }: Team, { owner }: Pick<TeamTask, 'owner'>): TeamMember | undefined =>
  members.findLast(({ name }) => name === owner)

/**
 * The state of a task as the user sees it. The board still says "in_progress" after its teammate has failed or was stopped,
 * so that no other teammate takes up half-done work unasked.
 */
export function stateOfTask(team: Team, task: TeamTask): TeamTask['status'] | 'interrupted' {
  const isLeft = task.status === 'in_progress' && findOwner(team, task)?.status === 'stopped'
  return isLeft ? 'interrupted' : task.status
}
