import { useEffect, useState } from 'react'
import { estimateTokens } from '../lib/api/token-estimate.ts'

/** Follows a text that is being typed or that grows: it is counted once it has rested. 0 until then. */
export function useDebouncedTokens(text: string, delay = 300): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    let isWanted = true
    const timer = setTimeout(async () => {
      const tokens = await estimateTokens(text)
      if (isWanted) setCount(tokens)
    }, delay)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [text, delay])
  return text ? count : 0
}
