import type { MouseEvent } from 'react'

/** A link that the page itself follows. In a new tab or window, and without scripts, it is a link like any other. */
export const onPlainClick = (follow: () => void) => (event: MouseEvent) => {
  if (event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return
  event.preventDefault()
  follow()
}
