import { useIsAtWork } from '../../../hooks/use-is-at-work.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { TaskRow } from './TaskRow.tsx'

interface SessionTaskProps {
  status: string
  subject: string
  activeForm?: string | undefined
}

/** A task of the conversation on screen. One in progress shows as interrupted when the agent no longer works. */
export function SessionTask({ status, subject, activeForm }: SessionTaskProps) {
  const isAtWork = useIsAtWork(useChatStore((state) => state.activeSessionId))
  if (status !== 'in_progress') return <TaskRow status={status}>{subject}</TaskRow>
  if (!isAtWork) return <TaskRow status="interrupted">{subject}</TaskRow>
  return <TaskRow status={status}>{activeForm || subject}</TaskRow>
}
