import type { MouseEvent } from 'react'
import { openOutside } from '../../../lib/open-outside.ts'
import { PLACE_PREFIX } from './clean-document.ts'

/** For clicks in markup that somebody else wrote: the window itself follows no link in it. */
export function followLink(event: MouseEvent<HTMLElement>): void {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (!link || event.button === 2) return
  event.preventDefault()
  const target = link.getAttribute('href') ?? ''
  if (target.startsWith('#')) {
    const place = CSS.escape(PLACE_PREFIX + target.slice(1))
    event.currentTarget.querySelector(`#${place}`)?.scrollIntoView()
    return
  }
  void openOutside(target)
}
