/** What goes on in the conversation on screen, and what the sub-agents of all conversations do. */
import { Brain, Users } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useWaitingSessions } from '../../../hooks/waiting-sessions.ts'
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { isEnding } from '../../../stores/chat/call-endings.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import type { Team } from '../../../stores/team/teams.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { openSession } from '../../session-list/open-session.ts'
import { Badge, Chip } from '../../ui/Badge.tsx'
import { Tooltip } from '../../ui/Tooltip.tsx'
import { runningSubAgentNames } from './running-sub-agents.ts'

/**
 * Each chip depends on its own condition and is left out when that does not hold, so in a quiet
 * conversation without automatic approval the result is empty.
 */
export function StatusChips() {
  const { t } = useTranslation('layout')
  const autoApprove = useSettingsStore((state) => state.autoApprove)
  // The first entry decides where the chip leads, the length gives its number.
  const waiting = useWaitingSessions()
  // The selector returns a number, so the many changes of the agent store cause a render only when
  // the count differs.
  const failed = useAgentStore(({ executedToolCalls, runningSessions, toolCallSessionId }) => {
    // Failed calls are only counted while the work goes on or has failed. After a success, the answer says what matters.
    const isOver = !/running|failed/.test(runningSessions[toolCallSessionId ?? ''] ?? '')
    // A failure that `isEnding` recognises is not counted as an error.
    const isFailed = ({ failure }: ToolCallState) => failure && !isEnding(failure)
    return isOver ? 0 : executedToolCalls.filter(isFailed).length
  })
  // A joined text instead of a list: equal texts are equal to the store, so progress within a
  // sub-agent does not render the chips again.
  const subAgents = useAgentStore(runningSubAgentNames)
  const team = useTeamStore((state) => state.activeTeam)
  // `failed` is compared with 0 because React would print a bare 0 on the page, while an empty
  // text for `subAgents` leaves no trace.
  return (
    <>
      {autoApprove && (
        <Tooltip content={t('topbar.autoApproveOn')} side="bottom">
          <Badge tone="danger">AUTO</Badge>
        </Tooltip>
      )}
      {waiting[0] && <WaitingChip sessionId={waiting[0]} count={waiting.length} />}
      {subAgents && (
        <Badge tone="agent" className="min-w-0 shrink!">
          <Brain aria-hidden className="animate-[ui-breathe_1.2s_ease-in-out_infinite_alternate]" />
          <span className="truncate">{subAgents}</span>
        </Badge>
      )}
      {team && <TeamChip team={team} />}
      {failed > 0 && (
        <Tooltip content={t('topbar.toolCallsFailed', { count: failed })} side="bottom">
          <Badge tone="danger">{t('topbar.errorsCount', { count: failed })}</Badge>
        </Tooltip>
      )}
    </>
  )
}

/** Leads to the conversation that has waited longest. */
function WaitingChip({ sessionId, count }: { sessionId: string; count: number }) {
  // `count` covers all waiting conversations, but a click opens just the one passed as
  // `sessionId`. Once that one no longer waits, the next click leads to the next.
  const { t } = useTranslation('layout')
  return (
    <Tooltip content={t('topbar.waitingForYou')} side="bottom">
      <Chip tone="warning" live onClick={() => openSession(sessionId)}>
        {t('topbar.pendingCount', { count })}
      </Chip>
    </Tooltip>
  )
}

/** Leads to the conversation that the team works for. */
function TeamChip({ team: { sessionId, name, tasks, members } }: { team: Team }) {
  // With one of three tasks completed the chip shows 1/3✓; a team without tasks shows no ratio,
  // which would read 0/0.
  const completed = tasks.filter(({ status }) => status === 'completed').length
  // Members in any other state are left out, and at zero the live sign goes together with the
  // number.
  const working = members.filter(({ status }) => status === 'working').length
  const content = (
    <>
      <Users aria-hidden />
      <span className="truncate">{name}</span>
      {tasks.length > 0 && ` · ${completed}/${tasks.length}✓`}
      {working > 0 && (
        <>
          <i className="ui-live" />
          {working}
        </>
      )}
    </>
  )
  // A team without a conversation skips the first step, but its tab is still shown.
  const openTeam = () => {
    if (sessionId) openSession(sessionId)
    const { setRightPanelOpen, setRightPanelTab } = useUIStore.getState()
    // Opening the panel and choosing the tab are separate actions: the panel may be closed, or
    // open at another tab, and both cases have to end at the team.
    setRightPanelOpen(true)
    setRightPanelTab('team')
  }
  return (
    <Chip tone="accent" onClick={openTeam}>
      {content}
    </Chip>
  )
}
