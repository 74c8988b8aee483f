import type { MouseEvent } from 'react'
import { focusSameButton } from '../../ui/focus-same-button.ts'

/**
 * For a button that removes its row from above the message. By keyboard its user goes on with the next row: in the
 * message field a second Enter would send what is left. Answers no when the field is where they go on.
 */
export const goOnInList = ({ detail, currentTarget }: MouseEvent<HTMLElement>): boolean =>
  detail === 0 && focusSameButton(currentTarget)
