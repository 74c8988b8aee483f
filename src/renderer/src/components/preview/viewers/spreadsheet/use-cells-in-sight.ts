import { type RefObject, useCallback, useLayoutEffect, useMemo, useState } from 'react'
import { findRowsInSight } from '../../../ui/rows-in-sight.ts'

export const ROW_HEIGHT = 28

interface Sight {
  firstRow: number
  lastRow: number
  firstColumn: number
  lastColumn: number
}

/** The rows and columns to draw. */
export function useCellsInSight(area: RefObject<HTMLElement | null>, rowCount: number, edges: number[]) {
  const [sight, setSight] = useState<Sight>({ firstRow: 0, lastRow: -1, firstColumn: 0, lastColumn: -1 })
  const look = useCallback(() => {
    const element = area.current
    if (!element) return
    const { scrollLeft, clientWidth } = element
    const next = {
      ...findRowsInSight(element, rowCount, ROW_HEIGHT),
      firstColumn: Math.max(0, findColumn(edges, scrollLeft) - 1),
      lastColumn: Math.min(edges.length - 2, findColumn(edges, scrollLeft + clientWidth) + 1),
    }
    setSight((last) => (isSame(last, next) ? last : next))
  }, [area, rowCount, edges])

  useLayoutEffect(() => {
    look()
    const observer = new ResizeObserver(look)
    if (area.current) observer.observe(area.current)
    return () => observer.disconnect()
  }, [area, look])

  /** Scrolls no further than it must, and draws the cell at once. */
  const reveal = (row: number, column: number) => {
    const element = area.current
    if (!element) return
    const { scrollTop, scrollLeft, clientHeight, clientWidth } = element
    const [numbers = 0] = edges
    const left = edges[column] ?? 0
    const right = edges[column + 1]
    element.scrollTop = within(scrollTop, (row + 2) * ROW_HEIGHT - clientHeight, row * ROW_HEIGHT)
    // The delete buttons count as the column behind the last one. They are always in sight.
    if (right) element.scrollLeft = within(scrollLeft, right - clientWidth, left - numbers)
    look()
  }

  const { firstRow, lastRow, firstColumn, lastColumn } = sight
  return {
    look,
    reveal,
    countPageRows: () => Math.max(1, Math.floor((area.current?.clientHeight ?? 0) / ROW_HEIGHT) - 2),
    rows: useMemo(() => count(firstRow, Math.min(lastRow, rowCount - 1)), [firstRow, lastRow, rowCount]),
    columns: useMemo(
      () => count(firstColumn, Math.min(lastColumn, edges.length - 2)),
      [firstColumn, lastColumn, edges],
    ),
  }
}

/**
 * Keeps a value between two limits. If `least` is above `most`, `most` holds: a cell that is larger than its space then
 * shows its beginning.
 */
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

const count = (from: number, to: number) =>
  Array.from({ length: Math.max(0, to - from + 1) }, (_, n) => from + n)

const isSame = (a: Sight, b: Sight) =>
  a.firstRow === b.firstRow &&
  a.lastRow === b.lastRow &&
  a.firstColumn === b.firstColumn &&
  a.lastColumn === b.lastColumn

/** The column that lies at this distance from the left. */
function findColumn(edges: number[], distance: number): number {
  let low = 0
  let high = edges.length - 1
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if ((edges[middle] ?? 0) <= distance) low = middle
    else high = middle - 1
  }
  return low
}
