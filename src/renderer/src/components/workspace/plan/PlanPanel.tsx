/** The plan of the conversation, for the user to decide on. */
import { ClipboardList } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { useIsAgentRunning, useSessionPlan } from '../session-state.ts'
import { PlanContent } from './PlanContent.tsx'

export function PlanPanel() {
  const { t } = useTranslation('tavrin')
  const plan = useSessionPlan()
  const isPlanModeOn = useUIStore((state) => state.planMode)
  const isRunning = useIsAgentRunning()
  // Another plan begins with a new view, since typed feedback belongs to its plan.
  if (plan) return <PlanContent key={plan.id} plan={plan} />
  return (
    <EmptyState
      icon={<ClipboardList />}
      title={t('plan.noPlan')}
      description={t('plan.noPlanDesc')}
      action={
        !isPlanModeOn &&
        !isRunning && (
          <Button icon={<ClipboardList />} onClick={useUIStore.getState().enterPlanMode}>
            {t('plan.enterPlanMode')}
          </Button>
        )
      }
    />
  )
}
