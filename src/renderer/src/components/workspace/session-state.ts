/** What several tabs ask about the conversation on screen. */
import { useAgentStore } from '../../stores/agent-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'

export const useSessionId = () => useChatStore((state) => state.activeSessionId)

export function useSessionPlan() {
  const sessionId = useSessionId()
  return usePlanStore((state) => (sessionId ? state.getPlanBySession(sessionId) : undefined))
}

export function useIsAgentRunning() {
  const sessionId = useSessionId()
  return useAgentStore((state) => state.runningSessions[sessionId ?? ''] === 'running')
}
