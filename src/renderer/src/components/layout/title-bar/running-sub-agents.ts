import type { SubAgents } from '../../../stores/agent/sub-agents.ts'

/** Empty when none is at work. */
export const runningSubAgentNames = ({ activeSubAgents }: Pick<SubAgents, 'activeSubAgents'>): string =>
  Object.values(activeSubAgents)
    .filter(({ isRunning }) => isRunning)
    .map(({ name }) => name)
    .join(', ')
