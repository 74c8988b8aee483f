import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

/** Keeps the window in step with the conversation on screen: its mode, and what was open beside the last one. */
export function followActiveSession(): () => void {
  const follow = (now: ChatStoreState, before?: ChatStoreState) => {
    const ui = useUIStore.getState()
    const session = now.getActiveSession()
    const earlier = before?.sessions.find(({ id }) => id === before.activeSessionId)
    const isOther = now.activeSessionId !== before?.activeSessionId
    if (isOther && before?.activeSessionId) {
      ui.closeDetailPanel()
      // In "tavrin" mode this also brings back the right panel, which the user may have closed.
      if (ui.previewPanelOpen) ui.closePreviewPanel()
    }
    const hasNewMode = isOther || session?.mode !== earlier?.mode
    if (hasNewMode && session && session.mode !== ui.mode) ui.setMode(session.mode)
    if (now._loaded && !before?._loaded && session) ui.navigateToSession()
  }
  follow(useChatStore.getState())
  return useChatStore.subscribe(follow)
}

type ChatStoreState = ReturnType<typeof useChatStore.getState>
