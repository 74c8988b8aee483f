/** "1-3,7,12-" as a list of pages, counted from 0. */
import { Refusal } from './shared/command-line.mjs'

export function readPageNumbers(text, count) {
  if (!text || text === 'all') return Array.from({ length: count }, (_, index) => index)
  return text.split(',').flatMap((part) => {
    const found = /^\s*(\d+)?\s*(-)?\s*(\d+)?\s*$/.exec(part)
    // A missing start counts as 1: "-3" gives pages 1 to 3.
    const first = Number(found?.[1] ?? 1)
    // In a file of 15 pages "12-" ends at 15, while "7" ends where it starts.
    const last = found?.[2] ? Number(found[3] ?? count) : first
    if (!found || (!found[1] && !found[3]) || first < 1 || first > count || last < 1 || last > count) {
      throw new Refusal(`"${part}" does not fit a file of ${count} pages. Write for example 1-3,7 or 5-.`)
    }
    // A falling range keeps its order: "3-1" gives 2, 1, 0.
    const step = first <= last ? 1 : -1
    return Array.from({ length: Math.abs(last - first) + 1 }, (_, index) => first - 1 + index * step)
  })
}
