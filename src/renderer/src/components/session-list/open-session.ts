import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { useSearchedPlace } from './searched-place.ts'

/** The home page leads to a new conversation. */
export const startConversation = () => useUIStore.getState().navigateToHome()

/** At its end, or where the words stand by which it was found. */
export function openSession(id: string, words?: string): void {
  useSearchedPlace.setState({ place: words ? { sessionId: id, words } : undefined })
  useChatStore.getState().setActiveSession(id)
  useUIStore.getState().navigateToSession()
}
