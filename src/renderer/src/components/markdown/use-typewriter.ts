/**
 * Shows a growing text at an even pace, though it arrives in bursts: fast while much is waiting, slower near its end.
 */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

const STEP_MS = 33
const SMALLEST_STEP = 3
/** More letters in one step would hold up the page. */
const LARGEST_STEP = 4000
/** The share of the waiting text that one step shows. */
const SHARE = 0.12

export function nextLength(shown: number, full: number): number {
  const step = Math.max(SMALLEST_STEP, Math.ceil((full - shown) * SHARE))
  return Math.min(full, shown + Math.min(step, LARGEST_STEP))
}

export function useTypewriter(text: string, isStreaming: boolean): string {
  // What has arrived before the text is first drawn shows at once.
  const [shown, setShown] = useState(text.length)
  const reveal = useRef({ full: text.length, shown: text.length, steppedAt: 0 })

  const step = useCallback((now: number) => {
    const { full, shown, steppedAt } = reveal.current
    // Only what shows counts as a step, so that a text after a pause need not wait.
    if (now - steppedAt < STEP_MS || shown >= full) return
    reveal.current = { full, shown: nextLength(shown, full), steppedAt: now }
    setShown(reveal.current.shown)
  }, [])

  // A new piece shows before the paint: waiting for the next frame would show it a frame or two later.
  useLayoutEffect(() => {
    reveal.current.full = text.length
    // `currentTime` is the beginning of the frame, as `now` is in the steps below.
    if (isStreaming) step(Number(document.timeline.currentTime))
  }, [text, isStreaming, step])

  useEffect(() => {
    if (!isStreaming) {
      reveal.current.shown = reveal.current.full
      setShown(reveal.current.full)
      return
    }
    let frame = requestAnimationFrame(function go(now) {
      frame = requestAnimationFrame(go)
      // Draws the text in this frame, not after it.
      flushSync(() => step(now))
    })
    return () => cancelAnimationFrame(frame)
  }, [isStreaming, step])

  if (!isStreaming || shown >= text.length) return text
  return text.slice(0, isWithinCharacter(text, shown) ? shown - 1 : shown)
}

/** An emoji takes two units; half of it would show as a broken character. */
function isWithinCharacter(text: string, at: number): boolean {
  return /[\uD800-\uDBFF]/.test(text[at - 1] ?? '')
}
