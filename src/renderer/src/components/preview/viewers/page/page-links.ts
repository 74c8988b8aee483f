/** Where a page leads the user, who has clicked in it. */
import { openOutside, readOutsideAddress } from '../../../../lib/open-outside.ts'
import { wasPageJustUsed } from './guard-focus.ts'

/**
 * Opens what stands in the page's own text. An address that a script has put together may carry away what the page has
 * seen, so it is answered, for the user to look at it first.
 */
export function followPage(target: string, text: string): string | undefined {
  const address = readOutsideAddress(target)
  if (!address || !wasPageJustUsed()) return undefined
  if (!findAddresses(text).has(address)) return address
  void openOutside(address)
  return undefined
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
