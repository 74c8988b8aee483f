import type { FocusEvent } from 'react'

/**
 * Whether a field that closes when it loses the focus stays open: another window is in front of it, or a question that came
 * by itself, such as an agent's. The user goes on typing afterwards.
 */
export const keepsField = ({ currentTarget, relatedTarget }: FocusEvent): boolean =>
  document.activeElement === currentTarget || relatedTarget?.closest('[role=alertdialog]') != null
