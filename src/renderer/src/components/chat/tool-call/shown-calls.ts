import type { ToolCallView } from './call-view.ts'

/** How many calls of a group are drawn at once: with hundreds of cards, each change of one would hold up the window. */
export const SHOWN_AT_ONCE = 50
/** Earlier calls are hidden in lots of this size, since the page is laid out anew each time. */
const LOT = 25

/**
 * The calls of a group that are drawn: the latest, and while they work, those up to the one whose turn it is. Behind it
 * is nothing to see yet.
 */
export function findShownCalls(
  calls: ToolCallView[],
  limit: number,
  isLive: boolean,
): { shown: ToolCallView[]; earlierCount: number } {
  const begun = isLive ? calls.findLastIndex(({ status }) => HAS_BEGUN.has(status)) + 1 : calls.length
  const end = Math.max(begun, limit)
  const excess = Math.max(0, Math.min(end, calls.length) - limit)
  const earlierCount = excess - (excess % LOT)
  return { shown: calls.slice(earlierCount, end), earlierCount }
}

const HAS_BEGUN = new Set<ToolCallView['status']>(['pending_approval', 'running', 'completed', 'error'])
