import { Pencil, Play } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { usePause } from '../../../hooks/use-pause.ts'
import { sendImplementPlan, sendPlanRevision } from '../../../lib/agent/plans/plan-messages.ts'
import { type Plan, usePlanStore } from '../../../stores/plan-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { useIsAgentRunning } from '../session-state.ts'
import { RejectPlanDialog } from './RejectPlanDialog.tsx'

/** What the user can decide now; nothing while the agent works. */
export function PlanActions({ plan }: { plan: Plan }) {
  const { t } = useTranslation('tavrin')
  const isPlanModeOn = useUIStore((state) => state.planMode)
  const isRunning = useIsAgentRunning()
  const { id, content, status } = plan
  const canReview = Boolean(content) && (status === 'drafting' || status === 'rejected')
  const canEdit = status === 'approved' || (status === 'implementing' && !isPlanModeOn)
  const [isRejecting, setRejecting] = useState(false)
  const [feedback, setFeedback] = useKeptState(`feedback ${id}`, '')
  const reject = async () => {
    setRejecting(false)
    // Feedback that could not be sent is there again when the dialog reopens.
    if (await sendPlanRevision(id, feedback.trim())) setFeedback('')
  }
  const edit = () => {
    usePlanStore.getState().updatePlan(id, { status: 'drafting' })
    useUIStore.getState().enterPlanMode()
  }
  return (
    <>
      <div className="workspace-foot">
        {!isRunning && (canReview || status === 'approved') && <NextStep plan={plan} />}
        {!isRunning && canReview && <Button onClick={() => setRejecting(true)}>{t('plan.reject')}</Button>}
        {!isRunning && canEdit && (
          <Button icon={<Pencil />} onClick={edit}>
            {t('plan.edit')}
          </Button>
        )}
      </div>
      <RejectPlanDialog
        open={isRejecting}
        onOpenChange={setRejecting}
        feedback={feedback}
        onFeedbackChange={setFeedback}
        onReject={() => void reject()}
      />
    </>
  )
}

/**
 * Approves the plan, then has it carried out. One button for both, so that the keyboard focus stays on it. It pauses in
 * between, since a double click on "Approve" must not start the agent.
 */
function NextStep({ plan: { id, status } }: { plan: Plan }) {
  const { t } = useTranslation('tavrin')
  const isApproved = status === 'approved'
  const isReady = usePause(status)
  const go = () => {
    if (!isReady) return
    if (isApproved) void sendImplementPlan(id)
    else usePlanStore.getState().approvePlan(id)
  }
  return (
    <Button variant="primary" icon={isApproved && <Play />} aria-disabled={!isReady} onClick={go}>
      {t(isApproved ? 'plan.implement' : 'plan.approve')}
    </Button>
  )
}
