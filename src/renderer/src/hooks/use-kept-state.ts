import { useState } from 'react'
import { keepOverReload } from '../base/over-reload.ts'

/** What is longer holds a picture, for which the browser's storage is too small. */
const LONGEST_STORED = 100_000

/** By their names. */
const kept = new Map<string, unknown>(
  keepOverReload('zenthari-under-way', (): [string, unknown][] =>
    [...kept].filter((entry) => JSON.stringify(entry).length <= LONGEST_STORED),
  ),
)

/** The names that begin so of what the user is in the middle of, on the screen or not. */
export const listKept = (beginning: string): string[] =>
  [...kept.keys()].filter((name) => name.startsWith(beginning))

/**
 * Like `useState`, for what the user is in the middle of: it is still there when they come back from another conversation
 * or page, which draws its place anew. Set to what it was at first, it is over. Without a name it is kept nowhere.
 */
export function useKeptState<Value>(name: string | undefined, start: Value): [Value, (next: Value) => void] {
  const [value, setValue] = useState(() =>
    name !== undefined && kept.has(name) ? (kept.get(name) as Value) : start,
  )
  const set = (next: Value) => {
    if (name !== undefined && next === start) kept.delete(name)
    else if (name !== undefined) kept.set(name, next)
    setValue(next)
  }
  return [value, set]
}
