import { create } from 'zustand'

interface SearchedPlace {
  sessionId: string
  words: string
}

/** A conversation that was found by words in its messages opens where they stand. */
export const useSearchedPlace = create<{ place?: SearchedPlace | undefined }>(() => ({}))
