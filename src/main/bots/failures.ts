/** What went wrong with a platform decides what comes next; every other failure is final for what was asked. */

/** Only the bot's owner can help: it stops, and says why. */
export class OwnerNeeded extends Error {}

/** Nothing has reached the platform, or it wants to be asked later: the same once more does no harm. */
export class NotYet extends Error {
  /** As the platform wishes; otherwise as long as seems best. */
  readonly waitMs: number | undefined

  constructor(message: string, waitMs?: number) {
    super(message)
    this.waitMs = waitMs
  }
}

/** It cannot be reached at all. */
export class Unreachable extends NotYet {}

const SHORTEST_WAIT_MS = 1000
const LONGEST_WAIT_MS = 30_000

/**
 * How long to wait before the next attempt. From the beginning of one to that of the next it takes 1, 2, 4, 8 and 16 seconds,
 * and then 30 each time: where nothing answers, an attempt itself lasts long.
 */
export const waitAfter = (failures: number, attemptMs = 0) =>
  Math.max(Math.min(SHORTEST_WAIT_MS * 2 ** failures, LONGEST_WAIT_MS) - attemptMs, SHORTEST_WAIT_MS)
