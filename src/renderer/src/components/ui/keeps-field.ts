import type { FocusEvent } from 'react'

/**
 * Whether a field that ends when it is left stays open: another window is in front of it, or a question that came by
 * itself, such as an agent's. Whoever was typing a name goes on afterwards.
 */
export const keepsField = ({ currentTarget, relatedTarget }: FocusEvent): boolean =>
  document.activeElement === currentTarget || relatedTarget?.closest('[role=alertdialog]') != null
