/** What several tabs ask about the conversation on screen. */
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { findRunningCommands } from '../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

export const useSessionId = () => useChatStore((state) => state.activeSessionId)

/** Names the conversation that a team works for when it is another one: "In the conversation …". */
export function useOtherConversation(sessionId: string | undefined): string | undefined {
  const { t } = useTranslation('chat')
  const title = useChatStore((state) =>
    sessionId === state.activeSessionId ? undefined : findSession(state, sessionId ?? null)?.title,
  )
  return title === undefined ? undefined : t('permission.askedIn', { title: shownTitle(title) })
}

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

/** Also true in plan mode, where a plan is about to be made. */
export function useHasPlan() {
  const isPlanModeOn = useUIStore((state) => state.planMode)
  return useSessionPlan() !== undefined || isPlanModeOn
}

export function useIsAgentRunning() {
  const sessionId = useSessionId()
  return useAgentStore((state) => state.runningSessions[sessionId ?? ''] === 'running')
}
