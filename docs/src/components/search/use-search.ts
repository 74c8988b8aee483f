'use client'
import type { SortedResult } from 'fumadocs-core/search'
import { useEffect, useState } from 'react'

export interface SearchState {
  /** What was found for `asked`. */
  results: SortedResult[]
  asked: string
  hasFailed: boolean
  retry(): void
}

const NOTHING = { results: [], asked: '', hasFailed: false }

/** Searches the documentation for the newest text, and cancels the search before it. */
export function useSearch(text: string): SearchState {
  const [state, setState] = useState<Omit<SearchState, 'retry'>>(NOTHING)
  const [attempt, setAttempt] = useState(0)
  const asked = text.trim()

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks the same again
  useEffect(() => {
    if (!asked) return setState(NOTHING)
    const request = new AbortController()
    const timer = setTimeout(async () => {
      const answer = await find(asked, request.signal)
      if (!request.signal.aborted) setState({ results: answer ?? [], asked, hasFailed: !answer })
    }, 100)
    return () => {
      clearTimeout(timer)
      request.abort()
    }
  }, [asked, attempt])

  return { ...state, retry: () => setAttempt(attempt + 1) }
}

async function find(text: string, signal: AbortSignal): Promise<SortedResult[] | undefined> {
  try {
    const answer = await fetch(`/api/search?${new URLSearchParams({ query: text })}`, { signal })
    return answer.ok ? await answer.json() : undefined
  } catch {
    // Without an answer, the search window says that the search has failed.
    return undefined
  }
}
