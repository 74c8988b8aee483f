/** The messages that the user has sent, by conversation, for the arrow keys of the composer. In memory only. */
import type { Draft } from './draft.ts'

const INPUT_HISTORY_LIMIT = 30

const sentMessages = new Map<string, Draft[]>()

export function noteSent(sessionId: string, message: Draft): void {
  sentMessages.set(sessionId, [...getSentMessages(sessionId), message].slice(-INPUT_HISTORY_LIMIT))
}

export const getSentMessages = (sessionId: string): Draft[] => sentMessages.get(sessionId) ?? []

/** Where the user is in the history, and what was in the box before. */
interface Walk {
  index: number
  shown: Draft
  before: Draft
}

const walks = new Map<string, Walk>()

/** One step up to older messages or down to newer ones; nothing where there is none. A changed draft begins anew. */
export function walkHistory(id: string, draft: Draft, direction: 'up' | 'down'): Draft | undefined {
  const sent = getSentMessages(id)
  const walk = walks.get(id)
  const { index, before } = walk?.shown === draft ? walk : { index: sent.length, before: draft }
  const next = index + (direction === 'up' ? -1 : 1)
  if (next === sent.length) return endWalk(id)
  const message = sent[next]
  if (!message) return undefined
  // Each is shown as a new value, so that what the user makes of it is told from the message itself.
  const shown = { ...message }
  walks.set(id, { index: next, shown, before })
  return shown
}

/** Answers what was in the box when the user turned to what they had sent. */
export function endWalk(id: string): Draft | undefined {
  const before = walks.get(id)?.before
  walks.delete(id)
  return before
}
