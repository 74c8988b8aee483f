/** What goes on in the conversation on screen, and what the sub-agents of all of them do. */
import { Brain, Users } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import type { Team } from '../../../stores/team/teams.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Badge, Chip } from '../../ui/Badge.tsx'
import { Tooltip } from '../../ui/Tooltip.tsx'
import { runningSubAgentNames } from './running-sub-agents.ts'

export function StatusChips() {
  const { t } = useTranslation('layout')
  const autoApprove = useSettingsStore((state) => state.autoApprove)
  const pending = useAgentStore((state) => state.pendingToolCalls.length)
  const failed = useAgentStore(
    (state) => state.executedToolCalls.filter(({ status }) => status === 'error').length,
  )
  const subAgents = useAgentStore(runningSubAgentNames)
  const team = useTeamStore((state) => state.activeTeam)
  return (
    <>
      {autoApprove && (
        <Tooltip content={t('topbar.autoApproveOn')} side="bottom">
          <Badge tone="danger">AUTO</Badge>
        </Tooltip>
      )}
      {pending > 0 && (
        <Tooltip content={t('topbar.toolCallAwaiting')} side="bottom">
          <Badge tone="warning" live>
            {t('topbar.pendingCount', { count: pending })}
          </Badge>
        </Tooltip>
      )}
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

function TeamChip({ team: { name, tasks, members } }: { team: Team }) {
  const completed = tasks.filter(({ status }) => status === 'completed').length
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
  const openTeam = () => {
    const { setRightPanelOpen, setRightPanelTab } = useUIStore.getState()
    setRightPanelOpen(true)
    setRightPanelTab('team')
  }
  return (
    <Chip tone="accent" onClick={openTeam}>
      {content}
    </Chip>
  )
}
