/*
 * Asks before a conversation is deleted, and names in the same question the work that would stop
 * with it. The parent owns `target`: while it is undefined there is no question, and `onClose`
 * follows either answer.
 */
import { useTranslation } from 'react-i18next'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { ConfirmDialog } from '../ui/ConfirmDialog.tsx'
import { deleteSession } from './delete-session.ts'
import { useRunningWork } from './running-work.ts'

interface DeleteSessionDialogProps {
  target: { id: string; title: string } | undefined
  onClose(): void
}

/** Tells what the deletion would stop, as it is while the user reads. */
export function DeleteSessionDialog({ target, onClose }: DeleteSessionDialogProps) {
  const { t } = useTranslation(['layout', 'common'])
  const work = useRunningWork(target?.id)
  const question = target && {
    title: t('sidebar.deleteConversation'),
    description: (
      <>
        {t('sidebar.deleteConfirm', { title: shownTitle(target.title) })}
        {work.length > 0 && (
          <span className="mt-2 block text-danger">
            {t('sidebar.willBeStopped', { work: work.map((name) => t(`sidebar.${name}`)).join(', ') })}
          </span>
        )}
      </>
    ),
    variant: 'destructive' as const,
    confirmLabel: work.length ? t('sidebar.stopAndDelete') : t('common:action.delete'),
  }
  const answer = (agreed: boolean) => {
    // The deletion is not awaited: the dialog closes at once, and how the deletion ends is not
    // seen here.
    if (agreed && target) void deleteSession(target.id)
    onClose()
  }
  return <ConfirmDialog question={question} onAnswer={answer} />
}
