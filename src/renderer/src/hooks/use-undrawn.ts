/**
 * A long list is drawn in steps: what fills the window at once, the rest as soon as there is time, a few entries between
 * two frames. All of it together would stop the window.
 */
import { startTransition, useEffect, useState } from 'react'

interface UndrawnOptions {
  /** So many entries at a time. */
  step: number
  /** So many are never drawn by themselves. */
  least?: number
}

/**
 * How many entries are still left out; `first` tells it for the first picture. Something as high as they will be keeps their
 * place: whoever scrolls there would push away what they read.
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

/** About the height of a text in a column of usual width. */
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
