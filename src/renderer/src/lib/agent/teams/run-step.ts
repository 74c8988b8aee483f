import {
  getPendingSessionMessages,
  type PendingSessionMessage,
  replaceSessionPendingMessages,
} from '../pending-messages.ts'
import type { RunStep } from '../run-steps.ts'
import { resumeTeamAutoTrigger, scheduleDrain } from './lead-trigger.ts'
import { stopTeam } from './stop-team.ts'

const isReport = ({ source }: PendingSessionMessage) => source === 'team'

/** The session's own agent leads its team. */
export const leadTeam: RunStep = {
  userWrote: resumeTeamAutoTrigger,
  follow:
    ({ sessionId }) =>
    () =>
      scheduleDrain(sessionId),
  stop(sessionId) {
    // Of the messages that wait, only the user's own are sent after a stop, and no reports.
    const waiting = getPendingSessionMessages(sessionId)
    if (waiting.some(isReport))
      replaceSessionPendingMessages(
        sessionId,
        waiting.filter((message) => !isReport(message)),
      )
    stopTeam(sessionId)
  },
}
