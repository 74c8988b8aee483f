import type { IncomingHttpHeaders } from 'node:http'

/** OpenAI writes "try again in 1m26.4s" or "in 20ms", Google "retry in 34.07s" and no header at all. */
const WORDS = /(?:retry|try again) in (?:(\d+)h)?(?:(\d+)m(?!s))?(?:(\d+(?:\.\d+)?)(m?s))?/i

/** For how many milliseconds a busy service wants to be left alone; undefined when it does not say. */
export function readRetryAfter(headers: IncomingHttpHeaders, reason: string): number | undefined {
  const { 'retry-after': after = '', date = '' } = headers
  // A date is the service's own, whose clock may differ from the one here.
  const told = Number(after) * 1000 || Date.parse(after) - (Date.parse(date) || Date.now())
  if (told > 0) return told
  const [, hours = 0, minutes = 0, rest = 0, unit] = WORDS.exec(reason) ?? []
  const seconds = Number(hours) * 3600 + Number(minutes) * 60 + Number(rest) / (unit === 'ms' ? 1000 : 1)
  return seconds ? Math.ceil(seconds * 1000) : undefined
}
