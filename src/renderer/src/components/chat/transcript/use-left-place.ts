/** Where the reader of a conversation was when they left it in its middle: offered to them when they come back. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import type { UnifiedMessage } from '../../../base/api/messages.ts'

export interface LeftPlace {
  messageId: string
  /** From the upper edge of the list to the beginning of the message. */
  distance: number
}

/** The places by session, kept until the window closes. */
const places = new Map<string, LeftPlace>()

export function useLeftPlace(
  sessionId: string,
  messages: UnifiedMessage[],
  list: RefObject<HTMLElement | null>,
  followsEnd: () => boolean,
): [left: LeftPlace | undefined, forget: () => void] {
  const [left, setLeft] = useState(() => {
    const place = places.get(sessionId)
    return messages.some(({ id }) => id === place?.messageId) ? place : undefined
  })
  useLayoutEffect(
    () => () => {
      const edge = list.current?.getBoundingClientRect().top ?? 0
      const items = [...(list.current?.querySelectorAll<HTMLElement>('li[data-message]') ?? [])]
      const item = items.find((each) => each.getBoundingClientRect().bottom > edge)
      const messageId = item?.dataset.message
      // A reader who came back and only looked at the end may still want to return to the earlier place.
      if (followsEnd() || !messageId) return
      places.set(sessionId, { messageId, distance: item.getBoundingClientRect().top - edge })
    },
    [sessionId, list, followsEnd],
  )
  const forget = () => {
    places.delete(sessionId)
    setLeft(undefined)
  }
  return [left, forget]
}
