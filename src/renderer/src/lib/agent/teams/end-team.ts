import { teamEvents } from './events.ts'
import { abortAllTeammates } from './team-context.ts'

/** Its teammates stop, and the team joins those that have finished. */
export function endTeam(sessionId: string | undefined): void {
  abortAllTeammates(sessionId)
  teamEvents.emit({ type: 'team_end', sessionId })
}
