import { useEffect, useState } from 'react'
import { createWatchedWorker } from '../base/watched-worker.ts'

const countTokens = createWatchedWorker<string, number>(
  () => new Worker(new URL('../base/api/token-worker.ts', import.meta.url), { type: 'module' }),
)

/** Counts the tokens of a text that is being typed or that grows, once it has rested. 0 until then. */
export function useDebouncedTokens(text: string, delay = 300): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    // An empty text sets the count back at once, or the first letters of the next text would show the old one.
    if (!text) return setCount(0)
    let stop: (() => void) | undefined
    const timer = setTimeout(() => {
      stop = countTokens(text, { onAnswer: setCount })
    }, delay)
    return () => {
      clearTimeout(timer)
      stop?.()
    }
  }, [text, delay])
  return text ? count : 0
}
