/*
 * Takes one snapshot of the agent store and of the team store and turns the work found there into
 * short phrases. The result is joined into the question asked before a conversation is deleted or
 * cleared, and an empty list means that nobody is asked.
 */
import { shortenText } from '../../base/cut-text.ts'
import { texts } from '../../locales/texts.ts'
import { findRunningCommands } from '../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { hasTeamAtWork, useTeamStore } from '../../stores/team-store.ts'

/** What runs for a conversation and would end with its messages, in the user's words. */
export function tellRunningWork(sessionId: string): string[] {
  const { runningSessions, activeSubAgents, backgroundProcesses } = useAgentStore.getState()
  const hasSubAgents = Object.values(activeSubAgents).some(
    (subAgent) => subAgent.sessionId === sessionId && subAgent.isRunning,
  )
  const tell = (name: 'runningAgent' | 'runningSubAgents' | 'activeTeam') =>
    texts.t(`sidebar.${name}`, { ns: 'layout' })
  // However many sub-agents run, they give one phrase, while each running command gives its own.
  return [
    ...(runningSessions[sessionId] === 'running' ? [tell('runningAgent')] : []),
    ...(hasSubAgents ? [tell('runningSubAgents')] : []),
    ...(hasTeamAtWork(useTeamStore.getState(), sessionId) ? [tell('activeTeam')] : []),
    ...findRunningCommands(backgroundProcesses, sessionId).map(({ command }) => shortenText(command, 60)),
  ]
}
