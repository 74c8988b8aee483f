import type { Session } from '../../stores/chat/session.ts'

type Place = Pick<Session, 'id' | 'updatedAt'> & { pinned?: boolean | undefined }

/** Pinned ones first, then by their last change, and round again at both ends. */
export function findNeighbour(sessions: Place[], activeId: string | null, step: 1 | -1): string | undefined {
  if (sessions.length < 2) return undefined
  const order = sessions.toSorted(
    (a, b) => Number(b.pinned ?? false) - Number(a.pinned ?? false) || b.updatedAt - a.updatedAt,
  )
  const index = order.findIndex(({ id }) => id === activeId)
  return order[(index + step + order.length) % order.length]?.id
}
