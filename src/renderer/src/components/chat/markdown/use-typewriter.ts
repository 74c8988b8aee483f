/**
 * Shows a growing text at an even pace, though it arrives in bursts: fast while much is waiting, slower near its end.
 */
import { useEffect, useRef, useState } from 'react'

const STEP_MS = 33
const SMALLEST_STEP = 3
/** More in one step would hold up the page. */
const LARGEST_STEP = 4000
/** Of what is waiting, in one step. */
const SHARE = 0.12

export function nextLength(shown: number, full: number): number {
  const step = Math.max(SMALLEST_STEP, Math.ceil((full - shown) * SHARE))
  return Math.min(full, shown + Math.min(step, LARGEST_STEP))
}

export function useTypewriter(text: string, isStreaming: boolean): string {
  // What has arrived before the text is first drawn shows at once.
  const [shown, setShown] = useState(text.length)
  const full = useRef(text.length)
  const revealed = useRef(text.length)

  useEffect(() => {
    full.current = text.length
  }, [text])

  useEffect(() => {
    if (!isStreaming) {
      revealed.current = full.current
      setShown(full.current)
      return
    }
    let lastStep = 0
    let frame = requestAnimationFrame(function step(now) {
      frame = requestAnimationFrame(step)
      // Only what shows counts as a step, so that a text after a pause need not wait.
      if (now - lastStep < STEP_MS || revealed.current >= full.current) return
      lastStep = now
      revealed.current = nextLength(revealed.current, full.current)
      setShown(revealed.current)
    })
    return () => cancelAnimationFrame(frame)
  }, [isStreaming])

  if (!isStreaming || shown >= text.length) return text
  return text.slice(0, isWithinCharacter(text, shown) ? shown - 1 : shown)
}

/** An emoji takes two units; half of it would show as a broken character. */
function isWithinCharacter(text: string, at: number): boolean {
  return /[\uD800-\uDBFF]/.test(text[at - 1] ?? '')
}
