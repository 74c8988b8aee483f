import { memo, useEffect, useState } from 'react'
import type { TeamMember, TeamTask } from '../../../stores/team/teams.ts'
import { Step } from '../../ui/Step.tsx'
import { formatElapsed } from '../format-elapsed.ts'
import { MemberDetails } from './MemberDetails.tsx'

export interface MemberDetailRowProps {
  sessionId: string | undefined
  member: TeamMember
  task: TeamTask | undefined
}

/** Others may write many times a second while this one does nothing. */
export const MemberDetailRow = memo(function MemberDetailRow({
  sessionId,
  member,
  task,
}: MemberDetailRowProps) {
  const { name, status, startedAt, completedAt } = member
  const now = useNow(status === 'working')
  const elapsed = formatElapsed(Math.max(0, (completedAt ?? now) - startedAt))
  return (
    <Step
      mark={
        <span className="ui-dot workspace-member" data-status={status === 'working' ? 'running' : status} />
      }
      name={name}
      summary={currentAction(member)}
      facts={elapsed}
    >
      <MemberDetails sessionId={sessionId} member={member} task={task} elapsed={elapsed} />
    </Step>
  )
})

function currentAction({ status, toolCalls, streamingText }: TeamMember): string {
  if (status !== 'working') return status
  const call = toolCalls.at(-1)
  if (call?.status === 'running') return call.name
  return streamingText ? 'thinking...' : 'working...'
}

/** Stands still when nothing is measured any more. */
function useNow(isRunning: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return now
}
