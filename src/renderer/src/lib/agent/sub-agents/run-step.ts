import type { RunStep } from '../run-steps.ts'
import { subAgentEvents } from './events.ts'

/** What the sub-agents of an answer use belongs to the answer; a teammate counts its own. */
export const countSubAgentUsage: RunStep = {
  follow: ({ sessionId, addUsage }) =>
    subAgentEvents.on((event) => {
      if (event.type === 'sub_agent_end' && event.sessionId === sessionId && !event.memberId)
        addUsage(event.result.usage)
    }),
}
