import { useLayoutEffect, useRef } from 'react'

/** Keeps a box at the end of its growing text, until its reader scrolls up; back at the end, it goes on. */
export function useFollowEnd<Box extends HTMLElement>(text: unknown, isGrowing: boolean) {
  const box = useRef<Box>(null)
  const last = useRef({ end: 0, height: 0, isGrowing })

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the text's growth that moves the end
  useLayoutEffect(() => {
    const { current } = box
    if (!current) return
    const { end, height, isGrowing: hasGrown } = last.current
    // A shorter text is another one, and nobody has scrolled up in that.
    const isFollowed = current.scrollHeight < height || current.scrollTop >= end - 2
    // With the last of a text it no longer grows.
    if ((isGrowing || hasGrown) && isFollowed) current.scrollTop = current.scrollHeight
    last.current = { end: isFollowed ? current.scrollTop : end, height: current.scrollHeight, isGrowing }
  }, [text, isGrowing])

  return box
}
