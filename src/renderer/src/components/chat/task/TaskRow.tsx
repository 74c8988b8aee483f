import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { StatusDot } from '../../ui/StatusDot.tsx'
import './task.css'

export interface TaskRowProps {
  /** What is neither "completed" nor "in_progress" is still to be done; "interrupted" when it was begun. */
  status: string
  owner?: ReactNode
  children: ReactNode
}

/** A task of a list, with its state before it. */
export function TaskRow({ status, owner, children }: TaskRowProps) {
  const { t } = useTranslation('chat')
  const [dot, label] =
    status === 'completed'
      ? (['completed', t('toolCall.callStatus.completed')] as const)
      : status === 'in_progress'
        ? (['running', t('toolCall.callStatus.running')] as const)
        : (['unknown', undefined] as const)
  return (
    <div className="task-row" data-status={status}>
      <StatusDot status={dot} label={label} />
      <span className="task-text">{children}</span>
      {status === 'interrupted' && (
        <span className="text-xs leading-5 text-ink-faint">{t('toolCall.callStatus.unknown')}</span>
      )}
      {owner && <span className="text-xs leading-5 text-ink-faint">{owner}</span>}
    </div>
  )
}
