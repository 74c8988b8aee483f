'use client'
import { useSearchParams } from 'next/navigation'
import { useEffect, useRef, useState } from 'react'
import type { SkillPage } from '#site/lib/catalogue.ts'
import { listAddress, pageAddress, parseQuery, type SkillQuery } from '#site/lib/catalogue-addresses.ts'

const TYPING_PAUSE_MS = 300

/**
 * What the address asks for is what the list shows, so that links, a reload and the way back lead to the same. The search
 * box is ahead of it while somebody types.
 */
export function useSkillQuery() {
  const query = parseQuery(useSearchParams())
  const box = useRef<HTMLInputElement>(null)
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => {
    const asked = () => parseQuery(new URLSearchParams(location.search)).q
    const follow = () => {
      clearTimeout(pause.current)
      if (box.current) box.current.value = asked()
    }
    addEventListener('popstate', follow)
    // The user may have typed something before this script was there.
    if (box.current?.value.trim() !== asked())
      box.current?.dispatchEvent(new Event('input', { bubbles: true }))
    return () => {
      clearTimeout(pause.current)
      removeEventListener('popstate', follow)
    }
  }, [])

  const next = (change: Partial<SkillQuery>) =>
    pageAddress({ ...query, q: box.current?.value.trim() ?? query.q, ...change })
  return {
    query,
    box,
    open(change: Partial<SkillQuery>) {
      clearTimeout(pause.current)
      history.pushState(null, '', next(change))
    },
    searchSoon() {
      clearTimeout(pause.current)
      pause.current = setTimeout(() => history.replaceState(null, '', next({ page: 1 })), TYPING_PAUSE_MS)
    },
  }
}

interface Answer {
  address: string
  /** Missing if the request has failed. */
  list?: SkillPage | undefined
}

/** The list that belongs to the query. Until it is there, the one before stands in its place. */
export function useSkillList(query: SkillQuery, drawn: SkillPage) {
  const address = listAddress(query)
  const [answer, setAnswer] = useState<Answer>({ address, list: drawn })
  const isLoading = answer.address !== address

  useEffect(() => {
    if (!isLoading) return
    // A late answer never replaces a newer one: its request has ended by then.
    const request = new AbortController()
    fetchList(address, request.signal).then(
      (list) => setAnswer({ address, list }),
      () => request.signal.aborted || setAnswer({ address }),
    )
    return () => request.abort()
  }, [address, isLoading])

  return { list: answer.list, isLoading, retry: () => setAnswer({ address: '' }) }
}

const NOTHING: SkillPage = { page: 1, pageSize: 100, totalPages: 0, total: 0, skills: [] }

async function fetchList(address: string, signal: AbortSignal): Promise<SkillPage> {
  const answer = await fetch(address, { signal })
  // The catalogue has become shorter, and no longer has the page that the address names.
  if (answer.status === 404) return NOTHING
  if (!answer.ok) throw new Error(`The list was answered with status ${answer.status}.`)
  return answer.json()
}
