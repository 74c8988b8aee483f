/*
 * Shows a member as one line that opens to its details. The elapsed time is worked out here and
 * handed down, so line and details agree. The summary names the running tool call if there is one,
 * or else a translated state.
 */
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { useNow } from '../../../hooks/use-now.ts'
import type { TeamMember } from '../../../stores/team/teams.ts'
import { formatElapsed } from '../../chat/format-elapsed.ts'
import { Step } from '../../ui/Step.tsx'
import { MemberDetails, type MemberProps } from './MemberDetails.tsx'

/** Memoised: other members may write many times a second while this one does nothing. */
export const MemberDetailRow = memo(function MemberDetailRow({ sessionId, member, task }: MemberProps) {
  const { t } = useTranslation(['tavrin', 'common'])
  const { name, status, startedAt, completedAt, error } = member
  const now = useNow(status === 'working')
  // Once `completedAt` is set the time stands still. The lower bound keeps it from going negative
  // if `now` is earlier than `startedAt`.
  const elapsed = formatElapsed(Math.max(0, (completedAt ?? now) - startedAt))
  return (
    <Step
      mark={
        <span
          className="ui-dot workspace-member"
          data-status={error ? 'error' : status === 'working' ? 'running' : status}
        />
      }
      name={name}
      summary={currentCall(member) ?? t(currentAction(member))}
      facts={elapsed}
    >
      <MemberDetails sessionId={sessionId} member={member} task={task} elapsed={elapsed} />
    </Step>
  )
})

function currentCall({ status, toolCalls }: TeamMember): string | undefined {
  // Looks at the last call alone: an earlier one that is still running is not named once a newer
  // one has finished.
  const call = toolCalls.at(-1)
  return status === 'working' && call?.status === 'running' ? call.name : undefined
}

function currentAction({ status, streamingText, error }: TeamMember) {
  // The error goes before the status, as it does for the dot, so both tell of the failure whatever
  // the status is.
  if (error) return 'common:status.failed'
  if (status !== 'working') return `common:status.${status}` as const
  return streamingText ? 'team.thinkingNow' : 'team.workingNow'
}
