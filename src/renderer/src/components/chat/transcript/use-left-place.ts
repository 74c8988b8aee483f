/** Whoever comes back to a conversation from another page finds what they were reading, and not its end. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import type { RenderableMessage } from './renderable-messages.ts'
import type { Following } from './use-following.ts'

interface Place {
  messageId: string
  /** Of the message's beginning, from the upper edge of the list. */
  distance: number
}

/** By session. For as long as the window lives. */
const places = new Map<string, Place>()

const SETTLING_MS = 2000

export interface LeftPlace extends Place {
  /** The place of the message among them. */
  index: number
}

export function useLeftPlace(
  sessionId: string,
  messages: UnifiedMessage[],
  items: RenderableMessage[],
): LeftPlace | undefined {
  const [left] = useState(() => {
    const place = places.get(sessionId)
    const index = items.findIndex(({ messageIndex }) => messages[messageIndex]?.id === place?.messageId)
    return place && index >= 0 ? { ...place, index } : undefined
  })
  return left
}

export function useKeepPlace(
  sessionId: string,
  left: LeftPlace | undefined,
  firstDrawn: number,
  list: RefObject<HTMLElement | null>,
  { followsEnd, showPlace }: Pick<Following, 'followsEnd' | 'showPlace'>,
): void {
  const isDrawn = left !== undefined && firstDrawn <= left.index
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it is there
  useLayoutEffect(() => {
    const item = isDrawn && findItems(list).find(({ dataset }) => dataset.message === left.messageId)
    if (!item) return
    const show = () => showPlace(item.getBoundingClientRect().top, left.distance)
    show()
    // Its text is drawn in steps, and those before it are only about as high as they will be.
    const observer = new ResizeObserver(show)
    observer.observe(item)
    const end = new AbortController()
    const stop = () => {
      observer.disconnect()
      end.abort()
    }
    for (const name of ['wheel', 'keydown', 'pointerdown'])
      addEventListener(name, stop, { signal: end.signal, capture: true })
    const timer = setTimeout(stop, SETTLING_MS)
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [isDrawn])

  useLayoutEffect(
    () => () => {
      const edge = list.current?.getBoundingClientRect().top ?? 0
      const item = findItems(list).find((each) => each.getBoundingClientRect().bottom > edge)
      const messageId = item?.dataset.message
      if (followsEnd() || !messageId) places.delete(sessionId)
      else places.set(sessionId, { messageId, distance: item.getBoundingClientRect().top - edge })
    },
    [sessionId, list, followsEnd],
  )
}

const findItems = (list: RefObject<HTMLElement | null>) => [
  ...(list.current?.querySelectorAll<HTMLElement>('li[data-message]') ?? []),
]
