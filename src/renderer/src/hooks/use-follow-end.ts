import { useLayoutEffect, useRef } from 'react'

/** Keeps a box at the end of its growing text, until its reader scrolls up; back at the end, it goes on. */
export function useFollowEnd<Box extends HTMLElement>(text: unknown, isGrowing: boolean) {
  const box = useRef<Box>(null)
  const last = useRef({ end: 0, isGrowing })

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the text's growth that moves the end
  useLayoutEffect(() => {
    const { current } = box
    if (!current) return
    const end = current.scrollHeight - current.clientHeight
    // When the text has become shorter, the browser itself has scrolled a reader who was at its end.
    const isFollowed = current.scrollTop >= Math.min(last.current.end, end) - 2
    // `isGrowing` is already false when the last of a text comes.
    if ((isGrowing || last.current.isGrowing) && isFollowed) current.scrollTop = end
    last.current = { end, isGrowing }
  }, [text, isGrowing])

  return box
}
