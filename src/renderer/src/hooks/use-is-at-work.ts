import { useAgentStore } from '../stores/agent-store.ts'
import { hasTeamAtWork, useTeamStore } from '../stores/team-store.ts'

/** Whether the agent of a conversation or its team is at work. */
export function useIsAtWork(sessionId: string | null): boolean {
  // Summing up a conversation is work as well, though no answer is written.
  const isRunning = useAgentStore((state) => state.runningSessions[sessionId ?? ''] === 'running')
  const hasTeam = useTeamStore((state) => hasTeamAtWork(state, sessionId))
  return isRunning || hasTeam
}
