/** Where a conversation is opened: at its end, at words that were searched in it, or at a message far from the end. */
import { useEffect, useState } from 'react'
import { useSearchedPlace } from '../../session-list/searched-place.ts'
import type { LeftPlace } from './use-left-place.ts'

export interface Visit {
  /** Counts the jumps to a place. With each new number, the list is drawn anew. */
  number: number
  words?: string | undefined
  left?: LeftPlace | undefined
}

/** `goTo` jumps to a place that the reader has left, or to the end when none is given. */
export function useVisit(sessionId: string | null): [Visit, goTo: (left?: LeftPlace) => void] {
  const asked = useSearchedPlace((state) => (state.place?.sessionId === sessionId ? state.place : undefined))
  const [taken, setTaken] = useState(asked)
  const [visit, setVisit] = useState<Visit>({ number: 0, words: asked?.words })
  if (asked && asked !== taken) {
    setTaken(asked)
    setVisit({ number: visit.number + 1, words: asked.words })
  }
  useEffect(() => {
    // A searched place is used only once: a reader who comes back later begins at the end.
    if (asked) useSearchedPlace.setState({ place: undefined })
  }, [asked])
  return [visit, (left) => setVisit({ number: visit.number + 1, left })]
}
