/** The messages that the user has sent, by conversation, for the arrow keys of the composer. In memory only. */
import type { Draft } from './draft.ts'

const INPUT_HISTORY_LIMIT = 30

const sentMessages = new Map<string, Draft[]>()

export function noteSent(sessionId: string, message: Draft): void {
  sentMessages.set(sessionId, [...getSentMessages(sessionId), message].slice(-INPUT_HISTORY_LIMIT))
}

export const getSentMessages = (sessionId: string): Draft[] => sentMessages.get(sessionId) ?? []

/** Where the user is in the history, and what was in the message field before. */
interface Walk {
  index: number
  shown: Draft
  before: Draft
}

const walks = new Map<string, Walk>()

/**
 * Gives the next older ("up") or newer ("down") message, or undefined where there is none. Once the user has changed the
 * shown message, the next step starts again from the latest.
 */
export function walkHistory(id: string, draft: Draft, direction: 'up' | 'down'): Draft | undefined {
  const sent = getSentMessages(id)
  const walk = walks.get(id)
  const { index, before } = walk?.shown === draft ? walk : { index: sent.length, before: draft }
  const next = index + (direction === 'up' ? -1 : 1)
  if (next === sent.length) return endWalk(id)
  const message = sent[next]
  if (!message) return undefined
  // The message is copied, so that only the draft which this step shows counts as unchanged.
  const shown = { ...message }
  walks.set(id, { index: next, shown, before })
  return shown
}

/** Leaves the history, and gives back what was in the message field before. */
export function endWalk(id: string): Draft | undefined {
  const before = walks.get(id)?.before
  walks.delete(id)
  return before
}
