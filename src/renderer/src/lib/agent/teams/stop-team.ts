import { useChatStore } from '../../../stores/chat-store.ts'
import { whenSessionRests } from '../runs.ts'
import { resetTeamAutoTrigger } from './lead-trigger.ts'
import { abortAllTeammates, hasTeammatesAtWork } from './team-context.ts'

/** The user has had enough of it. The conversation says so: its lead may have promised to report what comes of the work. */
export function stopTeam(sessionId: string): void {
  const wasAtWork = hasTeammatesAtWork(sessionId)
  // Before the reports of those who stop could begin another turn.
  resetTeamAutoTrigger(sessionId)
  abortAllTeammates(sessionId)
  if (!wasAtWork) return
  whenSessionRests(sessionId, () => {
    const { getSessionMessages, addCutOff } = useChatStore.getState()
    const answer = getSessionMessages(sessionId).findLast(({ role }) => role === 'assistant')
    if (answer) addCutOff(sessionId, answer.id, 'team')
  })
}
