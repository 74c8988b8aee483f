/**
 * How much of a long conversation is drawn: its end at once, some more as soon as there is time, the rest when it is
 * asked for. Whoever wants to see a message far from the end gets those around it: all up to the end would take minutes.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { countToFill, heightOfText, useUndrawn } from '../../../hooks/use-undrawn.ts'

/** At most this many messages are drawn at first. Even the shortest ones then fill the window. */
const MOST_DRAWN_FIRST = 12
/** How many more are drawn at a time, between two frames. */
const DRAWN_STEP = 3

const INITIAL_VISIBLE_MESSAGE_COUNT = 120
const LOAD_MORE_MESSAGE_STEP = 80
/** How many messages behind the wanted one are drawn at first. Where the end is not far, the others follow in steps. */
const SHOWN_BEHIND = 20

/** How many of the last messages fill the window: the user waits for these. */
function countFirst(messages: UnifiedMessage[]): number {
  const last = messages.slice(-MOST_DRAWN_FIRST).reverse()
  return countToFill(last.map(({ content }) => 50 + heightOfText(textsOf(content).join('').length)))
}

export function useVisibleEnd(
  messages: UnifiedMessage[],
  count: number,
  list: RefObject<HTMLElement | null>,
  /** The place of the message for which the conversation was opened. */
  wanted = count,
) {
  const [start] = useState(wanted)
  const isFar = count - start > INITIAL_VISIBLE_MESSAGE_COUNT
  const [cutAt, setCutAt] = useState(isFar ? start + SHOWN_BEHIND : undefined)
  const last = Math.min(cutAt ?? count, count)
  const [visibleCount, setVisibleCount] = useState(INITIAL_VISIBLE_MESSAGE_COUNT)
  const hiddenMessageCount = Math.max(0, Math.min(last - visibleCount, start))
  // `undrawn` counts from the beginning: a message that comes in at the end must not take an earlier one away until the page
  // has time for it, which a busy one does not have while an answer streams.
  const undrawn = useUndrawn(() => Math.min(count - countFirst(messages), start), {
    step: DRAWN_STEP,
    least: hiddenMessageCount,
  })
  const undrawnBehind = useUndrawn(() => last - start - SHOWN_BEHIND, { step: DRAWN_STEP })
  const end = last - undrawnBehind
  useKeptPlace(list, undrawn)

  return {
    // At least one message is drawn, also when the conversation has become shorter than `undrawn`.
    firstDrawn: Math.max(0, Math.min(undrawn, end - 1)),
    end,
    hiddenMessageCount,
    showEarlier: () => setVisibleCount(visibleCount + LOAD_MORE_MESSAGE_STEP),
    laterMessageCount: count - end,
    showLater() {
      const next = Math.min(end + LOAD_MORE_MESSAGE_STEP, count)
      // `visibleCount` grows by as many messages as come in below, so that none above disappears.
      setVisibleCount(visibleCount + next - end)
      setCutAt(next < count ? next : undefined)
    },
  }
}

/** Keeps the reader's place when messages come in above. The browser does so by itself, except at the very top. */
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
