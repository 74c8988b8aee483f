import { useLayoutEffect, useRef } from 'react'

/** Keeps a box at the end of its growing text, until its reader scrolls up; back at the end, it goes on. */
export function useFollowEnd<Box extends HTMLElement>(text: unknown, isGrowing: boolean) {
  const box = useRef<Box>(null)
  const end = useRef(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the text's growth that moves the end
  useLayoutEffect(() => {
    const { current } = box
    if (!isGrowing || !current || current.scrollTop < end.current - 2) return
    current.scrollTop = current.scrollHeight
    end.current = current.scrollTop
  }, [text, isGrowing])

  return box
}
