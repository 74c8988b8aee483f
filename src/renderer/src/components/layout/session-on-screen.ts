import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { showsConversation, useUIStore } from '../../stores/ui-store.ts'

/**
 * The conversation that keys and commands act on, since the user sees it. On the home page and behind a full page there is
 * none.
 */
export const sessionOnScreen = (): Session | undefined =>
  showsConversation(useUIStore.getState()) ? useChatStore.getState().getActiveSession() : undefined
