import { useState } from 'react'
import { keepOverReload } from '../base/over-reload.ts'

/** Longer values are not kept over a reload: they hold pictures, for which the browser's storage is too small. */
const LONGEST_STORED = 100_000

/** Unfinished input and other state of the views, by name. */
const kept = new Map<string, unknown>(
  keepOverReload('zenthari-under-way', (): [string, unknown][] =>
    [...kept].filter((entry) => JSON.stringify(entry).length <= LONGEST_STORED),
  ),
)

/** The names with this beginning under which state is kept, whether its view is on screen or not. */
export const listKept = (beginning: string): string[] =>
  [...kept.keys()].filter((name) => name.startsWith(beginning))

/**
 * Like `useState`, for what the user is in the middle of: it is still there when they come back from another conversation or
 * page, which draws its place anew. A value that is set back to `start` is forgotten. Without a name, nothing is kept.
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
