import { useEffect, useState } from 'react'
import { estimateTokens } from '../../lib/api/token-estimate.ts'

/** While a text grows it is counted now and then, not with every piece. */
const PAUSE_MS = 250

/** 0 until the text has been counted, and for an empty one. */
export function useTokenEstimate(text: string): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    let isWanted = true
    const timer = setTimeout(async () => {
      const tokens = await estimateTokens(text)
      if (isWanted) setCount(tokens)
    }, PAUSE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [text])
  return text ? count : 0
}
