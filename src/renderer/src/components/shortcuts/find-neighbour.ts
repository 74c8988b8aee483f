import type { Session } from '../../stores/chat/session.ts'
import { latestFirst } from '../session-list/arrange-sessions.ts'

type Place = Pick<Session, 'id' | 'updatedAt'> & { pinned?: boolean | undefined }

/**
 * The conversation next to the active one: pinned ones come first, then the others by their last change. Behind the last
 * comes the first again.
 */
export function findNeighbour(sessions: Place[], activeId: string | null, step: 1 | -1): string | undefined {
  const order = latestFirst(sessions, ({ updatedAt }) => updatedAt)
  const index = order.findIndex(({ id }) => id === activeId)
  // Without an active conversation, a step back leads to the last one.
  const next = index < 0 && step < 0 ? order.length - 1 : (index + step + order.length) % order.length
  return next === index ? undefined : order[next]?.id
}
