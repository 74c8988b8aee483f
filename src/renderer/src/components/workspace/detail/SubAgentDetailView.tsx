/*
 * Lists runs of sub-agents from three parts of the agent store: active, completed and history. If
 * the requested run is found, it stands alone at the top in place of the current ones; the history
 * follows in either case. One piece of state names the unfolded run for all sections, and a new
 * request replaces it.
 */
import { Bot, History } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SubAgentState } from '../../../stores/agent/sub-agents.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionHeader } from '../SectionHeader.tsx'
import { SubAgentDetailItem } from './SubAgentDetailItem.tsx'

/** The run that was asked for, else those of this turn; below them the earlier ones. */
export function SubAgentDetailView({ toolUseId }: { toolUseId?: string }) {
  const { t } = useTranslation('layout')
  const active = useAgentStore((state) => state.activeSubAgents)
  const completed = useAgentStore((state) => state.completedSubAgents)
  const history = useAgentStore((state) => state.subAgentHistory)
  // A single id, so unfolding one run folds the one before; undefined folds them all.
  const [expanded, setExpanded] = useState(toolUseId)
  // When the user asks for the details of another run, that one unfolds.
  const [asked, setAsked] = useState(toolUseId)
  // Setting state while drawing makes React draw again at once, before the old choice gets on
  // screen, as it could with an effect. `asked` has to be set as well, or the condition would stay
  // true and loop. Comparing with it also leaves the user's own folding alone until another run is
  // requested.
  if (asked !== toolUseId) {
    setAsked(toolUseId)
    setExpanded(toolUseId)
  }

  const current = [...Object.values(active), ...Object.values(completed)]
  const isTarget = (run: SubAgentState) => run.toolUseId === toolUseId
  // Current runs come before the history, where findLast takes the last of several entries with
  // the same id. Without a toolUseId, no run that has an id matches, and the current runs are
  // listed instead.
  const target = current.find(isTarget) ?? history.findLast(isTarget)
  // All sections share `expanded`, so a run found in the history, which then stands both at the
  // top and in the list below, folds and unfolds in both places together.
  const list = (runs: SubAgentState[]) => (
    <div className="ui-steps workspace-steps">
      {runs.map((run) => (
        <SubAgentDetailItem
          key={run.toolUseId}
          run={run}
          isExpanded={run.toolUseId === expanded}
          onToggle={() => setExpanded(run.toolUseId === expanded ? undefined : run.toolUseId)}
        />
      ))}
    </div>
  )

  if (!target && !current.length && !history.length)
    return (
      <EmptyState
        icon={<Bot />}
        title={t('detailPanel.noSubAgentRecords')}
        description={t('detailPanel.subAgentActivity')}
      />
    )
  // toReversed puts the last entry of the history first and returns a copy; reversing in place
  // would change the array that the store holds.
  return (
    <>
      {target && <section className="workspace-section">{list([target])}</section>}
      {!target && current.length > 0 && (
        <section className="workspace-section">
          <SectionHeader icon={<Bot />} label={t('detailPanel.current')} count={current.length} />
          {list(current)}
        </section>
      )}
      {history.length > 0 && (
        <section className="workspace-section">
          <SectionHeader icon={<History />} label={t('detailPanel.history')} count={history.length} />
          {list(history.toReversed())}
        </section>
      )}
    </>
  )
}
