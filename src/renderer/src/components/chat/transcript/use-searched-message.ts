/** Leads to the message for which the conversation was opened, and marks the words by which it was found. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import type { RenderableMessage } from './renderable-messages.ts'
import type { Visit } from './use-visit.ts'

const MARK = 'searched'

export interface SearchedMessage {
  words: string | undefined
  item: RenderableMessage
  /** The place of `item` in the list of items. */
  index: number
  /** From the upper edge to the beginning of the message, where the reader has left it before. */
  distance: number | undefined
}

export function useSearchedMessage(
  visit: Visit,
  messages: UnifiedMessage[],
  items: RenderableMessage[],
): SearchedMessage | undefined {
  const [found] = useState(() => {
    const words = visit.words?.normalize().toLowerCase()
    const isWanted = ({ id, content }: UnifiedMessage) =>
      words
        ? textsOf(content).some((text) => text.normalize().toLowerCase().includes(words))
        : id === visit.left?.messageId
    const index = items.findIndex(({ messageIndex }) => {
      const message = messages[messageIndex]
      return message && isWanted(message)
    })
    const item = items[index]
    return item && { words, item, index, distance: visit.left?.distance }
  })
  return found
}

export function useShownPlace(
  searched: SearchedMessage | undefined,
  list: RefObject<HTMLElement | null>,
  showPlace: (top: number, distance?: number) => void,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useLayoutEffect(() => {
    const item = list.current?.querySelector('[data-searched]')
    if (!searched || !item) return
    const range = searched.words ? findRange(item, searched.words) : undefined
    showPlace((range ?? item).getBoundingClientRect().top, searched.distance)
    // An older browser may not know highlights.
    if (range) CSS.highlights?.set(MARK, new Highlight(range))
    return () => void CSS.highlights?.delete(MARK)
  }, [searched])
}

/**
 * Finds the words within one text node. Undefined where a part of them is bold, say, or where accents are characters of
 * their own.
 */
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
