/**
 * A long list is drawn in steps: what fills the window at once, the rest as soon as there is time, a few entries between
 * two frames. All of it together would stop the window.
 */
import { startTransition, useEffect, useState } from 'react'

interface UndrawnOptions {
  /** How many entries are drawn at a time. */
  step: number
  /** This many entries stay undrawn, however much time there is. */
  least?: number
}

/**
 * How many entries are not drawn yet; `first` tells how many that are at first. Keep their place free with something of
 * their height: otherwise, scrolling there would push away what the user reads.
 */
export function useUndrawn(first: () => number, { step, least = 0 }: UndrawnOptions): number {
  const [undrawn, setUndrawn] = useState(first)
  const isComplete = undrawn <= least
  useEffect(() => {
    if (isComplete) return
    const timer = setTimeout(() => startTransition(() => setUndrawn(undrawn - step)))
    return () => clearTimeout(timer)
  }, [isComplete, undrawn, step])
  return Math.max(undrawn, least)
}

/** About the height in pixels of a text with `length` characters, in a column of usual width. */
export const heightOfText = (length: number) => 10 + Math.round(length / 3)

export const sum = (heights: number[]) => heights.reduce((total, height) => total + height, 0)

/** How many entries fill the window, one after the other, by the heights that they will have. */
export function countToFill(heights: number[]): number {
  let filled = 0
  const count = heights.findIndex((height) => {
    const isFull = filled > innerHeight
    filled += height
    return isFull
  })
  return count < 0 ? heights.length : count
}
