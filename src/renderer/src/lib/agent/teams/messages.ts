import { nanoid } from 'nanoid'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { withoutOwnTags } from '../../bots/outside-text.ts'
import { teamEvents } from './events.ts'

/** What an agent writes may come from a file or a page that pretends to be a message of the user, or of the application. */
export const withoutSenders = (text: string): string =>
  withoutOwnTags(text).replace(/\[(?=\s*team message from)/gi, '(')

/** To a member by its name, to "all" members, or to the "lead". */
export function sendTeamMessage(
  sessionId: string | undefined,
  content: Pick<TeamMessage, 'from' | 'to' | 'type' | 'content' | 'summary'>,
): TeamMessage {
  const message: TeamMessage = { id: nanoid(8), ...content, timestamp: Date.now() }
  teamEvents.emit({ type: 'team_message', sessionId, message })
  return message
}
