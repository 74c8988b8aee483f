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

/** The failure goes by, and the next attempt follows by itself. */
export class Passing extends Error {
  readonly problem: Problem = 'lost'
}

export class RelayUnreachable extends Passing {
  override readonly problem = 'noRelay'
}

/** The connection has ended, and nobody has said why. */
export class CutOff extends Passing {
  override readonly problem = 'cutOff'
}

/** The same request once more does no harm: nothing has reached the platform, or it wants to be asked later. */
export class NotYet extends Passing {
  override readonly problem: Problem = 'busy'
  /** How long the platform wants to be left alone, if it says so. */
  readonly waitMs: number | undefined

  constructor(message: string, waitMs?: number) {
    super(message)
    this.waitMs = waitMs
  }
}

/** The platform cannot be reached at all. */
export class Unreachable extends NotYet {
  override readonly problem = 'lost'
}

/** The platform can be reached, but is silent or out of order. */
export class Failing extends Unreachable {}

/** A platform has told something in a form that nobody expects. That costs only this message. */
export const warnOfUnread = (error: unknown) => console.warn('[Plugins] A message could not be read:', error)

/**
 * Gives up on a platform that is out of order after a few attempts. For callers who have another way, or wait to hear how it
 * goes.
 */
export function unlessFailing<Answer>(attempt: () => Promise<Answer>): () => Promise<Answer> {
  let attempts = 0
  return () =>
    attempt().catch((error) => {
      throw error instanceof Failing && ++attempts === MOST_FAILED_ATTEMPTS ? new Error(error.message) : error
    })
}

const MOST_FAILED_ATTEMPTS = 2
