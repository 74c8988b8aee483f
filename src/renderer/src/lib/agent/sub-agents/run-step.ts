import type { RunStep } from '../run-steps.ts'
import { subAgentEvents } from './events.ts'

/** An answer's usage includes that of its sub-agents. Those of a teammate count for the teammate. */
export const countSubAgentUsage: RunStep = {
  follow: ({ sessionId, addUsage }) =>
    subAgentEvents.on((event) => {
      if (event.type === 'sub_agent_end' && event.sessionId === sessionId && !event.memberId)
        addUsage(event.result.usage)
    }),
}
