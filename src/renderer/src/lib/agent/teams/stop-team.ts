import { blocksOf } from '../../../base/api/messages.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { untilLoaded } from '../../../stores/when-loaded.ts'
import { hasActiveSessionRun, whenSessionRests } from '../runs.ts'
import { resetTeamAutoTrigger } from './lead-trigger.ts'
import { abortAllTeammates, hasTeammatesAtWork } from './team-context.ts'

/** The user has had enough of it. The conversation says so: its lead may have promised to report what comes of the work. */
export function stopTeam(sessionId: string): void {
  const wasAtWork = hasTeammatesAtWork(sessionId)
  // Before the reports of those who stop could begin another turn.
  resetTeamAutoTrigger(sessionId)
  abortAllTeammates(sessionId)
  if (!wasAtWork) return
  whenSessionRests(sessionId, () => tellEnd(sessionId))
}

/** The conversations whose teams have ended with the last page say so, too. Called once they are known. */
export async function tellInterruptedTeams(): Promise<void> {
  await untilLoaded(useTeamStore)
  const { interruptedSessions } = useTeamStore.getState()
  useTeamStore.setState({ interruptedSessions: [] })
  for (const sessionId of interruptedSessions) {
    await useChatStore.getState().loadSessionMessages(sessionId)
    // Somebody may have gone on with it already.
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
