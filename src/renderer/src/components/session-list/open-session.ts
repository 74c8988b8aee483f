import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { focusComposer } from '../chat/composer/composer-field.ts'
import { useRoom } from '../layout/room.ts'
import { useSearchedPlace } from './searched-place.ts'

/** Opens the home page, where the first message begins a new conversation. */
export function startConversation(): void {
  const ui = useUIStore.getState()
  ui.navigateToHome()
  if (ui.leftSidebarOpen && useRoom.getState().over.list) ui.toggleLeftSidebar()
  // The cursor is put into the message field, also when the home page was open already.
  requestAnimationFrame(focusComposer)
}

/** Opens a conversation at its end, or at the words by which it was found. */
export function openSession(id: string, words?: string): void {
  useSearchedPlace.setState({ place: words ? { sessionId: id, words } : undefined })
  useChatStore.getState().setActiveSession(id)
  useUIStore.getState().navigateToSession()
}
