/** Leads to the words by which the conversation was found, as soon as their message is drawn, and marks them. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import type { RenderableMessage } from './renderable-messages.ts'

const MARK = 'searched'

export interface SearchedMessage {
  words: string
  item: RenderableMessage
  /** Its place among them. */
  index: number
}

export function useSearchedMessage(
  searched: string | undefined,
  messages: UnifiedMessage[],
  items: RenderableMessage[],
): SearchedMessage | undefined {
  const [found] = useState(() => {
    const words = searched?.normalize().toLowerCase()
    if (!words) return undefined
    const index = items.findIndex(({ messageIndex }) =>
      textsOf(messages[messageIndex]?.content ?? '').some((text) =>
        text.normalize().toLowerCase().includes(words),
      ),
    )
    const item = items[index]
    return item && { words, item, index }
  })
  return found
}

export function useShownPlace(
  searched: SearchedMessage | undefined,
  list: RefObject<HTMLElement | null>,
  firstDrawn: number,
  showPlace: (top: number) => void,
): void {
  const isDrawn = searched !== undefined && firstDrawn <= searched.index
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

/** Nothing where a part of them is set in other letters, or has its accents as signs of their own. */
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
