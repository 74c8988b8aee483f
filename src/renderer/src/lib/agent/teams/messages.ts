import { nanoid } from 'nanoid'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { teamEvents } from './events.ts'

/** To a member by its name, to "all" members, or to the "lead". */
export function sendTeamMessage(
  sessionId: string | undefined,
  content: Pick<TeamMessage, 'from' | 'to' | 'type' | 'content' | 'summary'>,
): TeamMessage {
  const message: TeamMessage = { id: nanoid(8), ...content, timestamp: Date.now() }
  teamEvents.emit({ type: 'team_message', sessionId, message })
  return message
}
