/*
 * Gives the sample pages a titled row that wraps, and a helper for lists of numbers.
 */
import type { ReactNode } from 'react'

export function Row({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="mb-6">
      <h2 className="mb-2 text-xs text-ink-faint">{title}</h2>
      <div className="flex flex-wrap items-center gap-2.5">{children}</div>
    </section>
  )
}

/**
 * Counts from 1: `numbers(3)` gives 1, 2, 3, and 0 gives an empty list.
 */
export const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
