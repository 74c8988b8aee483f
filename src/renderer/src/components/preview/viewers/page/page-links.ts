/** Where a page leads the user, who has clicked in it. */
import { readOutsideAddress } from '../../../../lib/open-outside.ts'
import { wasPageJustUsed } from './guard-focus.ts'

/**
 * The address that a click leads to. The user sees it before it opens, since the page or a script in it may have put data
 * into it that it wants to carry away.
 */
export function findLink(target: string): string | undefined {
  return wasPageJustUsed() ? readOutsideAddress(target) : undefined
}

/**
 * Reports when a script leads the whole frame elsewhere. The window's policy stops that, but the page has to be loaded
 * again. The browser tells only the server's name, so the whole address is looked for in the page's `text`.
 */
export function watchForLeaving(text: string, onLeft: (target: string) => void): () => void {
  const look = ({ effectiveDirective, blockedURI }: SecurityPolicyViolationEvent) => {
    if (effectiveDirective !== 'frame-src' || !wasPageJustUsed()) return
    const [only, ...others] = [...findAddresses(text)].filter((address) =>
      address.startsWith(`${blockedURI}/`),
    )
    onLeft(only && !others.length ? only : blockedURI)
  }
  document.addEventListener('securitypolicyviolation', look)
  return () => document.removeEventListener('securitypolicyviolation', look)
}

const findAddresses = (text: string) =>
  new Set(
    text
      .match(/(?:https?:|mailto:)[^\s"'<>`]+/gi)
      ?.flatMap((named) => readOutsideAddress(named.replaceAll('&amp;', '&')) ?? []),
  )
