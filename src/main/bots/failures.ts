/** What went wrong with a platform decides what comes next; every other failure is final for what was asked. */
import type { PluginState } from '#shared/services/bots.ts'

type Problem = PluginState['problem']

/** Only the bot's owner can help: it stops, and says why. */
export class OwnerNeeded extends Error {
  readonly problem: Problem | null

  constructor(message: string, problem: Problem | null = 'refused') {
    super(message)
    this.problem = problem
  }
}

export class RelayUnreachable extends Error {
  readonly problem: Problem = 'noRelay'
}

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
