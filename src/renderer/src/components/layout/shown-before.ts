import { keepOverReload } from '../../base/over-reload.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** Stands for the home page in place of a conversation's id. */
export const HOME = 'home'

/** What the window showed before it was loaded again. A new window begins with the latest conversation. */
export const findShownBefore = () =>
  keepOverReload('zenthari-shown', () => {
    const { activeSessionId, sessions } = useChatStore.getState()
    // The home page is only remembered if there are conversations: without any, the user did not choose it.
    return activeSessionId ?? (sessions.length ? HOME : undefined)
  })
