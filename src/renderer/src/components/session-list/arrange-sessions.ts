import type { sidebar } from '../../locales/en/layout/sidebar.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'

const DAY_MS = 86_400_000

/** Pinned ones before all others. */
export function latestFirst<Session extends { pinned?: boolean | undefined }>(
  sessions: Session[],
  timeOf: (session: Session) => number,
): Session[] {
  const isPinned = ({ pinned }: Session) => Number(pinned ?? false)
  return sessions.toSorted((a, b) => isPinned(b) - isPinned(a) || timeOf(b) - timeOf(a))
}

export interface SessionGroup {
  label: keyof typeof sidebar
  sessions: ListedSession[]
}

/**
 * Groups conversations by the day on which they began, the latest first and pinned ones before all others of their time. The
 * days are 24 hours each, counted back from this midnight. Conversations with bots come last.
 */
export function groupSessions(sessions: ListedSession[], now = new Date()): SessionGroup[] {
  const today = new Date(now).setHours(0, 0, 0, 0)
  const periods: [SessionGroup['label'], number][] = [
    ['today', today],
    ['yesterday', today - DAY_MS],
    ['thisWeek', today - 7 * DAY_MS],
    ['thisMonth', today - 30 * DAY_MS],
    ['older', Number.NEGATIVE_INFINITY],
  ]
  const labelOf = ({ pluginId, createdAt }: ListedSession) =>
    pluginId ? 'pluginSessions' : periods.find(([, start]) => createdAt >= start)?.[0]

  const groups = Map.groupBy(
    latestFirst(sessions, ({ createdAt }) => createdAt),
    labelOf,
  )
  return [...periods.map(([label]) => label), 'pluginSessions' as const].flatMap((label) => {
    const group = groups.get(label)
    return group ? { label, sessions: group } : []
  })
}
