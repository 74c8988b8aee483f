/**
 * Which rows of a long list to draw. All rows are equally high, so their places are known by counting: measuring a million
 * of them would cost more than what the list shows.
 */
import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'

/** Rows beyond the edges, so that scrolling shows no gap. */
const MORE_ROWS = 6
/** The first row changes in steps of this many, so that most scrolling draws nothing new. */
const STEP = 4

interface RowsInSight {
  firstRow: number
  /** -1 when there is none. */
  lastRow: number
}

export function findRowsInSight(area: HTMLElement, rowCount: number, rowHeight: number): RowsInSight {
  const top = Math.floor(area.scrollTop / rowHeight / STEP) * STEP
  // As many at both ends of the list as between them: a list that draws each row in the place of another needs no new
  // elements.
  const drawn = Math.ceil(area.clientHeight / rowHeight) + 2 * MORE_ROWS
  const firstRow = Math.max(0, Math.min(top - MORE_ROWS, rowCount - drawn))
  return { firstRow, lastRow: Math.min(rowCount, firstRow + drawn) - 1 }
}

export function useRowsInSight(
  area: RefObject<HTMLElement | null>,
  rowCount: number,
  rowHeight: number,
): RowsInSight {
  const [sight, setSight] = useState<RowsInSight>({ firstRow: 0, lastRow: -1 })
  const look = useCallback(() => {
    if (!area.current) return
    const next = findRowsInSight(area.current, rowCount, rowHeight)
    setSight((last) => (last.firstRow === next.firstRow && last.lastRow === next.lastRow ? last : next))
  }, [area, rowCount, rowHeight])

  useLayoutEffect(() => {
    const { current: element } = area
    if (!element) return
    look()
    const observer = new ResizeObserver(look)
    observer.observe(element)
    element.addEventListener('scroll', look, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', look)
    }
  }, [area, look])
  return sight
}
