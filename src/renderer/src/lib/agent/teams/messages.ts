import { nanoid } from 'nanoid'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { withoutOwnTags } from '../../bots/outside-text.ts'
import { teamEvents } from './events.ts'

/** An agent's message may quote a file or a page that pretends to be a message of the user, or of the application. */
export const withoutSenders = (text: string): string =>
  withoutOwnTags(text).replace(/\[(?=\s*team message from)/gi, '(')

/** `to` is the name of a member, "all" or "lead". */
export function sendTeamMessage(
  sessionId: string | undefined,
  content: Pick<TeamMessage, 'from' | 'to' | 'type' | 'content' | 'summary'>,
): TeamMessage {
  const message: TeamMessage = { id: nanoid(8), ...content, timestamp: Date.now() }
  teamEvents.emit({ type: 'team_message', sessionId, message })
  return message
}
