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

/** It goes by, and the next attempt follows by itself. */
export class Passing extends Error {
  readonly problem: Problem = 'lost'
}

export class RelayUnreachable extends Passing {
  override readonly problem = 'noRelay'
}

/** Nobody has said why. */
export class CutOff extends Passing {
  override readonly problem = 'cutOff'
}

/** Nothing has reached the platform, or it wants to be asked later: the same once more does no harm. */
export class NotYet extends Passing {
  override readonly problem: Problem = 'busy'
  /** As the platform wishes; otherwise as long as seems best. */
  readonly waitMs: number | undefined

  constructor(message: string, waitMs?: number) {
    super(message)
    this.waitMs = waitMs
  }
}

/** It cannot be reached at all. */
export class Unreachable extends NotYet {
  override readonly problem = 'lost'
}

/** It can be reached, and is silent or out of order. */
export class Failing extends Unreachable {}

/** A platform has told something in a form that nobody expects. That costs only this message. */
export const warnOfUnread = (error: unknown) => console.warn('[Plugins] A message could not be read:', error)

/** Where there is another way, or somebody waits to hear of it, a platform that is out of order is not asked for ever. */
export function unlessFailing<Answer>(attempt: () => Promise<Answer>): () => Promise<Answer> {
  let attempts = 0
  return () =>
    attempt().catch((error) => {
      throw error instanceof Failing && ++attempts === MOST_FAILED_ATTEMPTS ? new Error(error.message) : error
    })
}

const MOST_FAILED_ATTEMPTS = 2
