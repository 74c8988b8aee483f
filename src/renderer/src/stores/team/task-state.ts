import type { Team, TeamMember, TeamTask } from './teams.ts'

/** Who has a task, unless its lead does it: of several with a name, the one who got it last. */
export const findOwner = ({ members }: Team, { owner }: Pick<TeamTask, 'owner'>): TeamMember | undefined =>
  members.findLast(({ name }) => name === owner)

/**
 * How a task stands for the user. The board goes on calling it "in_progress" once its teammate has failed or was stopped, so
 * that no other takes up by himself what is half done.
 */
export function stateOfTask(team: Team, task: TeamTask): TeamTask['status'] | 'interrupted' {
  const isLeft = task.status === 'in_progress' && findOwner(team, task)?.status === 'stopped'
  return isLeft ? 'interrupted' : task.status
}
