import { useCallback } from 'react'
import { stopStreaming } from '../../../lib/agent/run-control.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { PermissionDialog } from './PermissionDialog.tsx'

/** The oldest call of the conversation on screen that waits for its user. */
export function ApprovalDialog() {
  const toolCall = useAgentStore((state) => state.pendingToolCalls[0])
  const workingFolder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const id = toolCall?.id
  const answer = useCallback(
    (isAllowed: boolean) => {
      if (id !== undefined) useAgentStore.getState().resolveApproval(id, isAllowed)
    },
    [id],
  )
  const allow = useCallback(() => answer(true), [answer])
  const deny = useCallback(() => answer(false), [answer])
  // As everywhere else, Escape ends the whole run.
  const stop = useCallback(() => {
    deny()
    stopStreaming()
  }, [deny])
  return (
    <PermissionDialog
      toolCall={toolCall}
      workingFolder={workingFolder}
      onAllow={allow}
      onDeny={deny}
      onStop={stop}
    />
  )
}
