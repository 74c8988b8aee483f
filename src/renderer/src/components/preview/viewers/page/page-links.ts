/** Where a page leads the user, who has clicked in it. */
import { readOutsideAddress } from '../../../../lib/open-outside.ts'
import { wasPageJustUsed } from './guard-focus.ts'

/**
 * The address that a click leads to, for the user to look at before it opens: whoever has written the page, or a script in
 * it, may have put into it what is to be carried away.
 */
export function findLink(target: string): string | undefined {
  return wasPageJustUsed() ? readOutsideAddress(target) : undefined
}

/**
 * A script may lead the whole frame away, which the window's policy stops, and then only the server's name is known.
 * The page has to begin anew.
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
