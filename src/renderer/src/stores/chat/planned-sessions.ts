import { useUIStore } from '../ui-store.ts'

/**
 * Those of which plan mode is on while another conversation is on screen; null stands for the one that is yet to begin.
 * The mode belongs to a conversation and comes back with it: who has looked elsewhere must not find files changed.
 */
export const plannedSessions = new Set<string | null>()

export function showPlanMode(sessionId: string | null, previousId: string | null): void {
  const { planMode, exitPlanMode, resumePlanMode } = useUIStore.getState()
  if (planMode) plannedSessions.add(previousId)
  if (plannedSessions.delete(sessionId)) resumePlanMode()
  else if (planMode) exitPlanMode()
}
