import type { SubAgents } from '../../../stores/agent/sub-agents.ts'

/** The names of all sub-agents that are at work, or an empty text. */
export const runningSubAgentNames = ({ activeSubAgents }: Pick<SubAgents, 'activeSubAgents'>): string =>
  Object.values(activeSubAgents)
    .filter(({ isRunning }) => isRunning)
    .map(({ name }) => name)
    .join(', ')
