import type { ReactNode } from 'react'
import type { Tone } from './Badge.tsx'
import { classNames } from './class-names.ts'

export interface NoticeProps {
  tone: Tone
  icon: ReactNode
  children: ReactNode
  /** A ghost button, size "sm", at the right. */
  action?: ReactNode
  /** Makes the whole line a button. */
  onClick?(): void
  className?: string
}

/** One line above the composer, or above a list: what the user should know before going on. */
export function Notice({ tone, icon, children, action, onClick, className }: NoticeProps) {
  const content = (
    <>
      {icon}
      <span>{children}</span>
      {action}
    </>
  )
  const look = { 'data-tone': tone, className: classNames('ui-notice', className) }
  return onClick ? (
    <button type="button" {...look} onClick={onClick}>
      {content}
    </button>
  ) : (
    <div role="status" {...look}>
      {content}
    </div>
  )
}
