/*
 * Shows a centred message where there is no content to show: a title, and optionally an icon, a
 * description and an action. The error variant builds on the plain one, wraps it in an alert
 * region and fills in the icon and the action itself.
 */
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from './Button.tsx'
import { classNames } from './class-names.ts'

export interface EmptyStateProps {
  /**
   * The size and faint colour reach only an svg that is a direct child of the frame; one inside a
   * wrapper keeps its own.
   */
  icon?: ReactNode
  title: string
  description?: ReactNode
  /** What the user can do about it. */
  action?: ReactNode
  className?: string
}

export function EmptyState({ icon, title, description, action, className }: EmptyStateProps) {
  return (
    <div
      className={classNames(
        'flex flex-col items-center justify-center px-6 py-8 text-center [&>svg]:mb-2.5 [&>svg]:size-6 [&>svg]:text-ink-faint',
        className,
      )}
    >
      {icon}
      <p className="font-medium">{title}</p>
      {description && <div className="mt-0.5 max-w-90 text-pretty text-ink-faint">{description}</div>}
      {action && <div className="mt-4 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  )
}

export interface ErrorStateProps {
  /** What failed. */
  title: string
  /** Why, and what to do now. */
  description?: ReactNode
  /**
   * Without it no retry button is shown.
   */
  onRetry?(): void
  className?: string
}

/**
 * The icon's colour is marked important, or the frame's faint svg colour could win.
 */
export function ErrorState({ title, description, onRetry, className }: ErrorStateProps) {
  const { t } = useTranslation('common')
  return (
    <div role="alert" className={className}>
      <EmptyState
        icon={<TriangleAlert aria-hidden className="text-danger!" />}
        title={title}
        description={description}
        action={onRetry && <Button onClick={onRetry}>{t('action.retry')}</Button>}
      />
    </div>
  )
}
