import { keepOverReload } from '../../base/over-reload.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** In place of a conversation's id. */
export const HOME = 'home'

/** What the window showed before it was loaded again. A new one begins with the latest conversation. */
export const findShownBefore = () =>
  keepOverReload('zenthari-shown', () => {
    const { activeSessionId, sessions } = useChatStore.getState()
    // Where there was no conversation the home page was not the user's choice.
    return activeSessionId ?? (sessions.length ? HOME : undefined)
  })
