import { Pencil, Play } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { sendImplementPlan, sendPlanRevision } from '../../../lib/agent/plan-messages.ts'
import { type Plan, usePlanStore } from '../../../stores/plan-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { useIsAgentRunning } from '../session-state.ts'
import { RejectPlanDialog } from './RejectPlanDialog.tsx'

/** What the user can decide now; nothing while the agent works. */
export function PlanActions({ plan: { id, content, status } }: { plan: Plan }) {
  const { t } = useTranslation('tavrin')
  const isPlanModeOn = useUIStore((state) => state.planMode)
  const isRunning = useIsAgentRunning()
  const [isRejecting, setRejecting] = useState(false)
  const [feedback, setFeedback] = useState('')
  const canReview = !isRunning && Boolean(content) && (status === 'drafting' || status === 'rejected')
  const canImplement = !isRunning && status === 'approved'
  const canEdit = !isRunning && !isPlanModeOn && (status === 'approved' || status === 'implementing')

  const reject = async () => {
    setRejecting(false)
    // What could not be sent is there again when the dialog reopens.
    if (await sendPlanRevision(id, feedback.trim())) setFeedback('')
  }
  const edit = () => {
    usePlanStore.getState().updatePlan(id, { status: 'drafting' })
    useUIStore.getState().enterPlanMode()
  }
  return (
    <>
      <div className="mt-3 flex flex-wrap gap-2 empty:hidden">
        {canReview && (
          <>
            <Button variant="primary" onClick={() => usePlanStore.getState().approvePlan(id)}>
              {t('plan.approve')}
            </Button>
            <Button onClick={() => setRejecting(true)}>{t('plan.reject')}</Button>
          </>
        )}
        {canImplement && (
          <Button variant="primary" icon={<Play />} onClick={() => void sendImplementPlan(id)}>
            {t('plan.implement')}
          </Button>
        )}
        {canEdit && (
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
