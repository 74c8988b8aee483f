import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

/**
 * Keeps the window in step with the conversation on screen: its mode, and what was open beside the last one. Without
 * one it is the home page, and what the window shows there is chosen for the conversation that is yet to begin.
 */
export function followActiveSession(): () => void {
  /** The last conversation on screen, which comes back from the home page with all that stood beside it. */
  let lastId: string | null = null
  const follow = (now: ChatStoreState, before?: ChatStoreState) => {
    const ui = useUIStore.getState()
    const id = now.activeSessionId
    const isOther = id !== before?.activeSessionId
    if (id && lastId && id !== lastId) {
      ui.closeDetailPanel()
      ui.closePreviewPanel()
    }
    lastId = id ?? lastId
    const mode = modeOf(now)
    const hasNewMode = isOther || mode !== (before && modeOf(before))
    if (hasNewMode && mode && mode !== ui.mode) ui.setMode(mode)
    if (now._loaded && (isOther || !before?._loaded)) ui.setChatView(id ? 'session' : 'home')
  }
  follow(useChatStore.getState())
  const stops = [
    useChatStore.subscribe(follow),
    useUIStore.subscribe(({ chatView }, before) => {
      if (chatView === 'home' && before.chatView !== 'home') useChatStore.getState().setActiveSession(null)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

const modeOf = (state: ChatStoreState) =>
  (findSession(state, state.activeSessionId) ?? state.nextSession).mode

type ChatStoreState = ReturnType<typeof useChatStore.getState>
