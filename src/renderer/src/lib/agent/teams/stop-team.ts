import { blocksOf } from '../../../base/api/messages.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { untilLoaded } from '../../../stores/when-loaded.ts'
import { hasActiveSessionRun, whenSessionRests } from '../runs.ts'
import { resetTeamAutoTrigger } from './lead-trigger.ts'
import { abortAllTeammates, hasTeammatesAtWork } from './team-context.ts'

/**
 * Stops the team for the user. The conversation says so, since its lead may have promised to report what comes of the work.
 */
export function stopTeam(sessionId: string): void {
  const wasAtWork = hasTeammatesAtWork(sessionId)
  // The lead's turns are paused first, or the reports of the stopped teammates could begin another one.
  resetTeamAutoTrigger(sessionId)
  abortAllTeammates(sessionId)
  if (!wasAtWork) return
  whenSessionRests(sessionId, () => tellEnd(sessionId))
}

/** Notes in the conversations that their teams have ended with the last page. Called once the conversations are known. */
export async function tellInterruptedTeams(): Promise<void> {
  await untilLoaded(useTeamStore)
  const { interruptedSessions } = useTeamStore.getState()
  useTeamStore.setState({ interruptedSessions: [] })
  for (const sessionId of interruptedSessions) {
    await useChatStore.getState().loadSessionMessages(sessionId)
    // If a new run is at work, the last answer is its own, and not the one that the team belonged to.
    if (!hasActiveSessionRun(sessionId)) tellEnd(sessionId)
  }
}

function tellEnd(sessionId: string): void {
  const { getSessionMessages, addCutOff } = useChatStore.getState()
  const answer = getSessionMessages(sessionId).findLast(({ role }) => role === 'assistant')
  if (!answer) return
  // An answer that broke off with the application says so itself.
  const wasInterrupted = blocksOf(answer).some(
    (block) => block.type === 'cut_off' && block.reason === 'interrupted',
  )
  if (!wasInterrupted) addCutOff(sessionId, answer.id, 'team')
}
