/**
 * How much of a long conversation is drawn: its end at once, some more as soon as there is time, the rest when it is
 * asked for.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { countToFill, heightOfText, useUndrawn } from '../../../hooks/use-undrawn.ts'

/** Even the shortest messages fill the window with so many. */
const MOST_DRAWN_FIRST = 12
/** So many at a time are drawn between two frames. */
const DRAWN_STEP = 3

const INITIAL_VISIBLE_MESSAGE_COUNT = 120
const LOAD_MORE_MESSAGE_STEP = 80

/** How many of the last messages whoever has clicked waits for. */
function countFirst(messages: UnifiedMessage[]): number {
  const last = messages.slice(-MOST_DRAWN_FIRST).reverse()
  return countToFill(last.map(({ content }) => 50 + heightOfText(textsOf(content).join('').length)))
}

export function useVisibleEnd(
  messages: UnifiedMessage[],
  count: number,
  list: RefObject<HTMLElement | null>,
  /** So many are wanted by whoever searched for something. */
  wantedCount = 0,
) {
  const [visibleCount, setVisibleCount] = useState(INITIAL_VISIBLE_MESSAGE_COUNT)
  const hiddenMessageCount = Math.max(0, count - Math.max(visibleCount, wantedCount))
  // Counted from the beginning: a message that comes in at the end must not take an earlier one away until the page
  // has time for it, which a busy one does not have while an answer streams.
  const firstDrawn = useUndrawn(() => count - countFirst(messages), {
    step: DRAWN_STEP,
    least: hiddenMessageCount,
  })
  useKeptPlace(list, firstDrawn)

  return {
    // Never none: a conversation may have become shorter than what was still to be drawn of it.
    drawnCount: Math.max(1, count - firstDrawn),
    hiddenMessageCount,
    showEarlier: () => setVisibleCount(visibleCount + LOAD_MORE_MESSAGE_STEP),
  }
}

/** The browser keeps the reader's place when something comes in above it, but for those who are at the very top. */
function useKeptPlace(list: RefObject<HTMLElement | null>, firstDrawn: number): void {
  const first = useRef<{ item: HTMLElement; top: number }>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: earlier messages come in when it falls
  useLayoutEffect(() => {
    const { current } = list
    const item = current?.querySelector<HTMLElement>('ol > li')
    if (!current || !item) return
    const before = first.current
    if (before?.item.isConnected && current.scrollTop < 1)
      current.scrollTop = before.item.offsetTop - before.top
    first.current = { item, top: item.offsetTop }
  }, [firstDrawn])
}
