import type { MouseEvent } from 'react'
import { focusSameButton } from '../../ui/focus-same-button.ts'

/**
 * For a button that removes its row from above the message field. After a press by keyboard the focus goes to the next row,
 * since a second Enter in the message field would send what is left. Answers false when the focus should go to the field.
 */
export const goOnInList = ({ detail, currentTarget }: MouseEvent<HTMLElement>): boolean =>
  detail === 0 && focusSameButton(currentTarget)
