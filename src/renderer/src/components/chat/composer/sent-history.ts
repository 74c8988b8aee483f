/** The messages that the user has sent, by conversation, for the arrow keys of the composer. In memory only. */
import type { Draft } from './draft.ts'

const INPUT_HISTORY_LIMIT = 30

const sentMessages = new Map<string, Draft[]>()

export function noteSent(sessionId: string, message: Draft): void {
  sentMessages.set(sessionId, [...getSentMessages(sessionId), message].slice(-INPUT_HISTORY_LIMIT))
}

export const getSentMessages = (sessionId: string): Draft[] => sentMessages.get(sessionId) ?? []

/** Where the user is in the history, and what was in the box before. */
export interface HistoryWalk {
  index: number
  shown: Draft
  before: Draft
}

/** One step up to older messages or down to newer ones; nothing where there is none. A changed draft begins anew. */
export function navigateHistory(
  sent: Draft[],
  draft: Draft,
  walk: HistoryWalk | undefined,
  direction: 'up' | 'down',
): HistoryWalk | undefined {
  const current = walk?.shown === draft ? walk : { index: sent.length, before: draft }
  const index = current.index + (direction === 'up' ? -1 : 1)
  if (index === sent.length) return { ...current, index, shown: current.before }
  // Each is shown as a new value, so that what the user makes of it is told from the message itself.
  const message = sent[index]
  return message && { ...current, index, shown: { ...message } }
}
