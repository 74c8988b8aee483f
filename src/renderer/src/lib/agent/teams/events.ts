import type { TeamEvent } from '../../../stores/team/teams.ts'
import { createEventBus } from '../event-bus.ts'

/**
 * All that happens in the teams. The store is the first to hear of it, so whoever has emitted an event, and every later
 * listener, finds the new state there.
 */
export const teamEvents = createEventBus<TeamEvent>()
