import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

/** The home page leads to a new conversation. */
export const startConversation = () => useUIStore.getState().navigateToHome()

export function openSession(id: string): void {
  useChatStore.getState().setActiveSession(id)
  useUIStore.getState().navigateToSession()
}
