import type { MouseEvent } from 'react'

/**
 * Lets the page itself follow a link on a plain click. With a modifier key, or without scripts, the browser follows it as
 * usual.
 */
export const onPlainClick = (follow: () => void) => (event: MouseEvent) => {
  if (event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return
  event.preventDefault()
  follow()
}
