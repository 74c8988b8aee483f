import { useShallow } from 'zustand/react/shallow'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'

type AgentState = ReturnType<typeof useAgentStore.getState>
type TeamState = ReturnType<typeof useTeamStore.getState>

/** What a deletion would stop, in the words of its question. */
export function findRunningWork(sessionId: string | undefined): string[] {
  return [
    ...runningAgents(useAgentStore.getState(), sessionId),
    ...runningTeam(useTeamStore.getState(), sessionId),
  ]
}

export function useRunningWork(sessionId: string | undefined): string[] {
  const agents = useAgentStore(useShallow((state) => runningAgents(state, sessionId)))
  const team = useTeamStore(useShallow((state) => runningTeam(state, sessionId)))
  return [...agents, ...team]
}

function runningAgents({ runningSessions, activeSubAgents }: AgentState, sessionId: string | undefined) {
  if (!sessionId) return []
  const hasSubAgents = Object.values(activeSubAgents).some((subAgent) => subAgent.sessionId === sessionId)
  return [
    ...(runningSessions[sessionId] === 'running' ? ['running agent'] : []),
    ...(hasSubAgents ? ['running sub-agents'] : []),
  ]
}

const runningTeam = ({ getSessionTeam }: TeamState, sessionId: string | undefined) =>
  sessionId && getSessionTeam(sessionId) ? ['active team'] : []
