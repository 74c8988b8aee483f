import { useSettingsStore } from '../../../stores/settings-store.ts'
import {
  getPendingSessionMessages,
  type PendingSessionMessage,
  replaceSessionPendingMessages,
} from '../pending-messages.ts'
import type { RunStep } from '../run-steps.ts'
import { resetTeamAutoTrigger, resumeTeamAutoTrigger, scheduleDrain } from './lead-trigger.ts'
import { abortAllTeammates } from './team-context.ts'
import { TEAM_TOOL_NAMES } from './tool-names.ts'

const isReport = ({ source }: PendingSessionMessage) => source === 'team'

/** The session's own agent leads its team. */
export const leadTeam: RunStep = {
  userWrote: resumeTeamAutoTrigger,
  selectTools: (tools) =>
    useSettingsStore.getState().teamToolsEnabled
      ? tools
      : tools.filter(({ name }) => !TEAM_TOOL_NAMES.includes(name)),
  follow:
    ({ sessionId }) =>
    () =>
      scheduleDrain(sessionId),
  stop(sessionId) {
    // A message that waits is sent next, but only the user's own.
    const waiting = getPendingSessionMessages(sessionId)
    if (waiting.some(isReport))
      replaceSessionPendingMessages(
        sessionId,
        waiting.filter((message) => !isReport(message)),
      )
    resetTeamAutoTrigger(sessionId)
    abortAllTeammates(sessionId)
  },
}
