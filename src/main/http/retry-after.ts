import type { IncomingHttpHeaders } from 'node:http'
import { readToldWait } from '#shared/told-wait.ts'

/** For how many milliseconds a busy service wants to be left alone. Some say it in the reason alone. */
export function readRetryAfter(headers: IncomingHttpHeaders, reason: string): number | undefined {
  const { 'retry-after': after = '', date = '' } = headers
  // A date is the service's own, whose clock may differ from the one here.
  const told = Number(after) * 1000 || Date.parse(after) - (Date.parse(date) || Date.now())
  return told > 0 ? told : readToldWait(reason)
}
