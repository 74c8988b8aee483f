import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { focusComposer } from '../chat/composer/composer-field.ts'
import { useRoom } from '../layout/room.ts'
import { useSearchedPlace } from './searched-place.ts'

/** The home page leads to a new conversation. */
export function startConversation(): void {
  const ui = useUIStore.getState()
  ui.navigateToHome()
  if (ui.leftSidebarOpen && useRoom.getState().over.list) ui.toggleLeftSidebar()
  // The page may stand there already, with the cursor elsewhere.
  requestAnimationFrame(focusComposer)
}

/** At its end, or where the words stand by which it was found. */
export function openSession(id: string, words?: string): void {
  useSearchedPlace.setState({ place: words ? { sessionId: id, words } : undefined })
  useChatStore.getState().setActiveSession(id)
  useUIStore.getState().navigateToSession()
}
