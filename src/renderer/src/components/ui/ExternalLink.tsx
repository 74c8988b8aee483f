import type { MouseEvent, ReactNode } from 'react'
import { openOutside, readOutsideAddress } from '../../lib/open-outside.ts'

/**
 * The one way from the page to the outside: a click opens the address in the user's browser. The window itself never
 * goes there, since the host's services can be reached from its own address. Every other address is only text.
 */
export function ExternalLink({ href, children }: { href: string | undefined; children?: ReactNode }) {
  const address = readOutsideAddress(href)
  if (!address) return <span title={href}>{children}</span>

  const open = (event: MouseEvent) => {
    // The right button opens the menu from which the address can be copied.
    if (event.button === 2) return
    event.preventDefault()
    void openOutside(address)
  }
  return (
    // Dropped onto the window, a dragged link would replace the page.
    <a href={address} title={address} draggable={false} onClick={open} onAuxClick={open}>
      {children}
    </a>
  )
}
