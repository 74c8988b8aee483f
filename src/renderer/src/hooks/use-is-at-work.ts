import { useAgentStore } from '../stores/agent-store.ts'
import { hasTeamAtWork, useTeamStore } from '../stores/team-store.ts'

/** Whether somebody works for a conversation: its agent, or a team while that one rests. */
export function useIsAtWork(sessionId: string | null): boolean {
  // Summing up a conversation is work as well, though no answer is written.
  const isRunning = useAgentStore((state) => state.runningSessions[sessionId ?? ''] === 'running')
  const hasTeam = useTeamStore((state) => hasTeamAtWork(state, sessionId))
  return isRunning || hasTeam
}
