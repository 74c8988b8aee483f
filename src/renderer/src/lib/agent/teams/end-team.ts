import { teamEvents } from './events.ts'
import { abortAllTeammates } from './team-context.ts'

/** Stops the teammates; the team joins those that have finished. */
export function endTeam(sessionId: string | undefined): void {
  abortAllTeammates(sessionId)
  teamEvents.emit({ type: 'team_end', sessionId })
}
