/*
 * Sorts a clicked link by its `href`: a "#" address scrolls within the document, a path opens a
 * preview over the document's own connection, and the rest goes to openOutside.
 */
import type { MouseEvent } from 'react'
import { openOutside, readOutsideAddress } from '../../../lib/open-outside.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { FileName } from '../file-name.ts'
import { PLACE_PREFIX } from './clean-document.ts'
import { findLinkedPath } from './linked-path.ts'

/**
 * Opens the link that was clicked in a document, whose markup somebody else wrote. The window itself never navigates there.
 */
export function followLink(event: MouseEvent<HTMLElement>, { filePath, sshConnectionId }: FileName): void {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  // The right button is left to the context menu.
  if (!link || event.button === 2) return
  event.preventDefault()
  const target = link.getAttribute('href') ?? ''
  if (target.startsWith('#')) {
    // cleanDocument has prefixed the ids, so "#note" looks for "user-content-note". Escaping keeps
    // odd characters from breaking the selector.
    const place = CSS.escape(PLACE_PREFIX + target.slice(1))
    event.currentTarget.querySelector(`#${place}`)?.scrollIntoView()
    return
  }
  const path = readOutsideAddress(target) ? undefined : findLinkedPath(target, filePath)
  if (path) useUIStore.getState().openFilePreview(path, undefined, sshConnectionId)
  else void openOutside(target)
}
