import { useCallback } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { abortSession } from '../../../lib/agent/run-control.ts'
import { findOpenQuestion } from '../../../stores/agent/session-tool-calls.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { titleForNotice } from '../../../stores/chat/shown-title.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { showsConversation, useUIStore } from '../../../stores/ui-store.ts'
import { PermissionDialog } from './PermissionDialog.tsx'

/** Asks about the oldest call that waits for the user's approval, first in the conversation on screen, then in any other. */
export function ApprovalDialog() {
  const { sessionId, toolCall } = useAgentStore(useShallow(findOpenQuestion))
  const session = useChatStore((state) => findSession(state, sessionId ?? null))
  const isChosen = useChatStore(({ activeSessionId }) => activeSessionId === sessionId)
  const isOnScreen = useUIStore(showsConversation) && isChosen
  const id = toolCall?.id
  const answer = useCallback(
    (isAllowed: boolean) => {
      if (id !== undefined) useAgentStore.getState().resolveApproval(id, isAllowed, sessionId)
    },
    [id, sessionId],
  )
  const allow = useCallback(() => answer(true), [answer])
  const deny = useCallback(() => answer(false), [answer])
  // Escape also ends the run, as everywhere else, but only that of the conversation on screen.
  const stop = useCallback(() => {
    deny()
    if (sessionId !== undefined && isOnScreen) abortSession(sessionId)
  }, [deny, sessionId, isOnScreen])
  return (
    <PermissionDialog
      toolCall={toolCall}
      conversation={isOnScreen || !session ? undefined : titleForNotice(session)}
      onAllow={allow}
      onDeny={deny}
      onStop={stop}
    />
  )
}
