import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { teamEvents } from './events.ts'

/** Has to be the first listener: all others look in the store for what an event has changed. */
export function showTeams(): () => void {
  return teamEvents.on((event) => {
    useTeamStore.getState().handleTeamEvent(event)
    if (event.type !== 'team_start' || event.sessionId !== useChatStore.getState().activeSessionId) return
    useUIStore.getState().setRightPanelTab('team')
    useUIStore.getState().setRightPanelOpen(true)
  })
}
