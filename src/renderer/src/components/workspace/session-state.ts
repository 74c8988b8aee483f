/** What several tabs ask about the conversation on screen. */
import { useShallow } from 'zustand/react/shallow'
import { findRunningCommands } from '../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

export const useSessionId = () => useChatStore((state) => state.activeSessionId)

export function useSessionPlan() {
  const sessionId = useSessionId()
  return usePlanStore((state) => (sessionId ? state.getPlanBySession(sessionId) : undefined))
}

export function useRunningCommands() {
  const sessionId = useSessionId()
  return useAgentStore(
    useShallow(({ backgroundProcesses }) => findRunningCommands(backgroundProcesses, sessionId)),
  )
}

/** Or one is about to be made. */
export function useHasPlan() {
  const isPlanModeOn = useUIStore((state) => state.planMode)
  return useSessionPlan() !== undefined || isPlanModeOn
}

export function useIsAgentRunning() {
  const sessionId = useSessionId()
  return useAgentStore((state) => state.runningSessions[sessionId ?? ''] === 'running')
}
