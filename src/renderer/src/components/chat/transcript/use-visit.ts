/** Where a conversation is opened: at its end, at words that were searched in it, or at a message far from the end. */
import { useEffect, useState } from 'react'
import { useSearchedPlace } from '../../session-list/searched-place.ts'
import type { LeftPlace } from './use-left-place.ts'

export interface Visit {
  /** Each one draws the list anew. */
  number: number
  words?: string | undefined
  left?: LeftPlace | undefined
}

/** Without a place, `goTo` leads to the end. */
export function useVisit(sessionId: string | null): [Visit, goTo: (left?: LeftPlace) => void] {
  const asked = useSearchedPlace((state) => (state.place?.sessionId === sessionId ? state.place : undefined))
  const [taken, setTaken] = useState(asked)
  const [visit, setVisit] = useState<Visit>({ number: 0, words: asked?.words })
  if (asked && asked !== taken) {
    setTaken(asked)
    setVisit({ number: visit.number + 1, words: asked.words })
  }
  useEffect(() => {
    // Whoever comes back later goes on at the end.
    if (asked) useSearchedPlace.setState({ place: undefined })
  }, [asked])
  return [visit, (left) => setVisit({ number: visit.number + 1, left })]
}
