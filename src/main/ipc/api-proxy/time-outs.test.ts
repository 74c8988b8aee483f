/*
 * Checks whether a silent connection gets its request aborted, and with which reason, by driving
 * the time-outs directly under fake timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTimeOuts } from './time-outs.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test.each<[string, string, string | undefined, string | undefined]>([
  ['a model on this machine', 'http://localhost:11434/v1', undefined, undefined],
  ['one in the same network', 'http://192.168.1.20:1234/v1', undefined, undefined],
  ['a service outside', 'https://203.0.113.5/v1', undefined, 'Connection timeout (180s)'],
  ['a machine for which the user has set a limit', 'http://[::1]/v1', '60000', 'Connection timeout (60s)'],
])('%s may be silent for as long as its user has patience, or not', async (_name, url, limit, reason) => {
  // Must come before startTimeOuts, which reads the variable at once. A given limit also skips the
  // check for internal addresses.
  if (limit) vi.stubEnv('Zenthari_API_CONNECTION_TIMEOUT_MS', limit)
  const abort = new AbortController()
  const timeOuts = startTimeOuts({ requestId: 'one', url }, abort)
  timeOuts.idle.restart()
  timeOuts.onSilence()
  if (reason) await vi.waitUntil(() => abort.signal.aborted)
  // An hour outlasts the idle limit of 300 s, which must neither abort a local request nor replace
  // the reason already set.
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect({ isGivenUp: abort.signal.aborted, reason: timeOuts.reason() }).toEqual({
    isGivenUp: reason !== undefined,
    reason,
  })
})
