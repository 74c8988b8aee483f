/** Where something waits for the user: calls to be allowed and questions of agents, whatever conversation they are in. */
import { useShallow } from 'zustand/react/shallow'
import type { ToolCallsOfSessions } from '../stores/agent/session-tool-calls.ts'
import { useAgentStore } from '../stores/agent-store.ts'
import { useQuestionStore } from '../stores/question-store.ts'

const findApprovals = ({ sessionToolCallsCache }: ToolCallsOfSessions): string[] =>
  Object.entries(sessionToolCallsCache).flatMap(([id, { pending }]) => pending.map(() => id))

const findQuestions = ({ waiting }: ReturnType<typeof useQuestionStore.getState>): string[] =>
  Object.values(waiting).filter((id) => id !== undefined)

/** The ids of the sessions where something waits for the user, each as often as something waits there. */
export const findWaitingSessions = (): string[] => [
  ...findApprovals(useAgentStore.getState()),
  ...findQuestions(useQuestionStore.getState()),
]

export function useWaitingSessions(): string[] {
  const approvals = useAgentStore(useShallow(findApprovals))
  const questions = useQuestionStore(useShallow(findQuestions))
  return [...approvals, ...questions]
}
