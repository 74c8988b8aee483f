/** Leads to the words by which the conversation was found, as soon as their message is drawn, and marks them. */
import { type RefObject, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { useSearchedPlace } from '../../session-list/searched-place.ts'
import type { RenderableMessage } from './renderable-messages.ts'

const MARK = 'searched'

export interface SearchedMessage {
  words: string
  item: RenderableMessage
  /** It and all behind it. */
  countToEnd: number
}

export function useSearchedMessage(
  sessionId: string,
  messages: UnifiedMessage[],
  items: RenderableMessage[],
): SearchedMessage | undefined {
  const asked = useSearchedPlace((state) => (state.place?.sessionId === sessionId ? state.place : undefined))
  const [place, setPlace] = useState(asked)
  useEffect(() => {
    if (!asked) return
    setPlace(asked)
    // Whoever comes back later goes on at the end.
    useSearchedPlace.setState({ place: undefined })
  }, [asked])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes later was not searched
  return useMemo(() => {
    if (!place) return undefined
    const words = place.words.toLowerCase()
    const index = items.findIndex(({ messageIndex }) =>
      textsOf(messages[messageIndex]?.content ?? '').some((text) => text.toLowerCase().includes(words)),
    )
    const item = items[index]
    return item && { words, item, countToEnd: items.length - index }
  }, [place])
}

export function useShownPlace(
  searched: SearchedMessage | undefined,
  list: RefObject<HTMLElement | null>,
  drawnCount: number,
  showPlace: (top: number) => void,
): void {
  const isDrawn = searched !== undefined && drawnCount >= searched.countToEnd
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it is there
  useLayoutEffect(() => {
    const item = list.current?.querySelector('[data-searched]')
    if (!isDrawn || !item) return
    const range = findRange(item, searched.words)
    showPlace((range ?? item).getBoundingClientRect().top)
    // The user's browser may be older than these marks.
    if (range) CSS.highlights?.set(MARK, new Highlight(range))
    return () => void CSS.highlights?.delete(MARK)
  }, [searched, isDrawn])
}

/** Nothing where a part of them is set in other letters. */
function findRange(item: Element, words: string): Range | undefined {
  const texts = document.createTreeWalker(item, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const start = text.data.toLowerCase().indexOf(words)
    if (start < 0) continue
    const range = document.createRange()
    range.setStart(text, start)
    range.setEnd(text, Math.min(text.length, start + words.length))
    return range
  }
  return undefined
}
