/*
 * Asks for feedback before a plan is turned down. The dialog holds no text of its own: each change
 * goes out through `onFeedbackChange` and comes back as `feedback`, so the caller decides how long
 * a draft lives.
 */
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Textarea } from '../../ui/Textarea.tsx'

interface RejectPlanDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  feedback: string
  onFeedbackChange(feedback: string): void
  /**
   * Gets no text, since the caller already has it. The button is disabled while the feedback is
   * blank, and it calls nothing else, so closing the dialog is up to the caller.
   */
  onReject(): void
}

export function RejectPlanDialog({
  open,
  onOpenChange,
  feedback,
  onFeedbackChange,
  onReject,
}: RejectPlanDialogProps) {
  const { t } = useTranslation(['tavrin', 'common'])
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('plan.rejectTitle')}
      description={t('plan.rejectDesc')}
      footer={
        <>
          <Button onClick={() => onOpenChange(false)}>{t('common:action.cancel')}</Button>
          <Button variant="destructive" disabled={!feedback.trim()} onClick={onReject}>
            {t('plan.rejectConfirm')}
          </Button>
        </>
      }
    >
      <Textarea
        aria-label={t('plan.rejectDesc')}
        minRows={5}
        placeholder={t('plan.rejectPlaceholder')}
        value={feedback}
        onChange={(event) => onFeedbackChange(event.target.value)}
      />
    </Dialog>
  )
}
