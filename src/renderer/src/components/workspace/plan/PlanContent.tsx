/*
 * Draws a plan from its title and status down to its summary, its document and the buttons for the
 * next decision. The plan comes from the caller, while plan mode and the running agent are read
 * here, and together with the status they decide which hints show.
 */
import { FileText, LoaderCircle } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { extractPlanSummary } from '../../../lib/agent/plans/plan-summary.ts'
import type { Plan, PlanStatus } from '../../../stores/plan-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { Badge, type Tone } from '../../ui/Badge.tsx'
import { Notice } from '../../ui/Notice.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { useIsAgentRunning } from '../session-state.ts'
import { PlanActions } from './PlanActions.tsx'

/**
 * The record must name each status, so a new one does not compile until it has an entry here. A
 * completed plan has its entry too, but its badge gets no tone.
 */
const TONES: Record<PlanStatus, Tone | undefined> = {
  drafting: 'warning',
  approved: 'success',
  implementing: 'info',
  completed: undefined,
  rejected: 'danger',
}

export function PlanContent({ plan }: { plan: Plan }) {
  const { t } = useTranslation('tavrin')
  const isPlanModeOn = useUIStore((state) => state.planMode)
  // The drafting notice needs a running agent, plan mode and a plan that is drafted or rejected. A
  // rejected plan that is being revised therefore shows both the red hint and the notice.
  const isRunning = useIsAgentRunning()
  // Empty content counts as none: a line says so in place of the document, and `PlanActions` then
  // offers neither approval nor rejection of a draft.
  const { title, content, status } = plan
  const summary = extractPlanSummary(plan)
  return (
    <>
      <PanelCaption icon={<FileText />} title={title}>
        <Badge tone={TONES[status]}>{t(`plan.status.${status}`)}</Badge>
      </PanelCaption>
      <section className="workspace-section workspace-ruled">
        <h4 className="workspace-heading">{t('plan.summary')}</h4>
        {summary.length > 0 ? (
          <ul className="workspace-points">
            {summary.map((point, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two points may say the same.
              <li key={place}>{point}</li>
            ))}
          </ul>
        ) : (
          <p className="text-ink-faint">{t('plan.noSummary')}</p>
        )}
        {!content && <p className="text-ink-faint">{t('plan.noContent')}</p>}
        {status === 'rejected' && <p className="mt-2 text-danger">{t('plan.rejectedHint')}</p>}
        {isRunning && isPlanModeOn && (status === 'drafting' || status === 'rejected') && (
          <Notice tone="warning" icon={<LoaderCircle aria-hidden className="ui-spinner" />} className="mt-3">
            {t('plan.drafting')}
          </Notice>
        )}
      </section>
      {content && (
        <section className="workspace-section">
          <h4 className="workspace-heading">{t('plan.document')}</h4>
          <MarkdownContent text={content} />
        </section>
      )}
      <PlanActions plan={plan} />
    </>
  )
}
