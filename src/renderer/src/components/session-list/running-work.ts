import { useShallow } from 'zustand/react/shallow'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'

type AgentState = ReturnType<typeof useAgentStore.getState>
type TeamState = ReturnType<typeof useTeamStore.getState>

/** The names of the texts in "layout:sidebar" that tell what works. */
type RunningWork = 'runningAgent' | 'runningSubAgents' | 'activeTeam'

/** What a deletion would stop. */
export function findRunningWork(sessionId: string | undefined): RunningWork[] {
  return [
    ...runningAgents(useAgentStore.getState(), sessionId),
    ...runningTeam(useTeamStore.getState(), sessionId),
  ]
}

export function useRunningWork(sessionId: string | undefined): RunningWork[] {
  const agents = useAgentStore(useShallow((state) => runningAgents(state, sessionId)))
  const team = useTeamStore(useShallow((state) => runningTeam(state, sessionId)))
  return [...agents, ...team]
}

function runningAgents(
  { runningSessions, activeSubAgents }: AgentState,
  sessionId: string | undefined,
): RunningWork[] {
  const work: RunningWork[] = []
  if (!sessionId) return work
  if (runningSessions[sessionId] === 'running') work.push('runningAgent')
  if (Object.values(activeSubAgents).some((subAgent) => subAgent.sessionId === sessionId))
    work.push('runningSubAgents')
  return work
}

const runningTeam = ({ getSessionTeam }: TeamState, sessionId: string | undefined): RunningWork[] =>
  sessionId && getSessionTeam(sessionId) ? ['activeTeam'] : []
