/** The waits between attempts to reach a platform. */
import { setTimeout as sleep } from 'node:timers/promises'
import { NotYet } from './failures.ts'

const SHORTEST_MS = 1000
const LONGEST_MS = 30_000

interface FailedAttempt {
  error: unknown
  /** By `performance.now()`. */
  began: number
  /** How many attempts have failed before this one. */
  failures: number
}

export function createWaits() {
  let current = new AbortController()

  return {
    /** Waits as long as the platform wishes; otherwise until the next attempt is due, or any other one has got through. */
    async after({ error, began, failures }: FailedAttempt, wanted: AbortSignal): Promise<void> {
      const wished = error instanceof NotYet ? error.waitMs : undefined
      const ended = wished ? wanted : AbortSignal.any([wanted, current.signal])
      const ms = wished ?? findWait(failures, performance.now() - began)
      await sleep(ms, undefined, { signal: ended }).catch(() => undefined)
    },
    endAll(): void {
      current.abort()
      current = new AbortController()
    },
  }
}

/**
 * From the beginning of one attempt to that of the next it takes 1, 2, 4, 8 and 16 seconds, and then 30 each time: where
 * nothing answers, an attempt itself lasts long.
 */
const findWait = (failures: number, attemptMs: number) =>
  Math.max(Math.min(SHORTEST_MS * 2 ** failures, LONGEST_MS) - attemptMs, SHORTEST_MS)
