/**
 * Draws only the rows in sight: a folder of 50,000 files opens as fast as one of ten. The row that has the focus is always
 * drawn, or scrolling would take the focus away, and with it a name that is being typed.
 */
import { type FocusEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useRowsInSight } from '../../ui/rows-in-sight.ts'
import type { TreeRow } from './file-tree.ts'

const ROW = 28

export interface DrawnRow {
  row: TreeRow
  index: number
  /** From the top of the list, in pixels. */
  top: number
}

/** `current` is the key of the chosen row, which is scrolled into sight whenever it changes. */
export function useTreeRows(rows: TreeRow[], current: string | undefined) {
  const area = useRef<HTMLDivElement>(null)
  const [focusedKey, setFocusedKey] = useState<string>()
  const focused = useMemo(() => rows.findIndex((row) => rowKey(row) === focusedKey), [rows, focusedKey])
  /** The row at which the keyboard enters the tree. */
  const first = Math.max(focused, 0)

  const { firstRow, lastRow } = useRowsInSight(area, rows.length, ROW)
  const inSight = rows
    .slice(firstRow, lastRow + 1)
    .map((row, place): DrawnRow => ({ row, index: firstRow + place, top: (firstRow + place) * ROW }))
  const entrance = rows[first] && { row: rows[first], index: first, top: first * ROW }

  const shownAt = useRef<string>(undefined)
  useLayoutEffect(() => {
    const place = current === shownAt.current ? -1 : rows.findIndex((row) => rowKey(row) === current)
    const { current: element } = area
    if (!element || place < 0) return
    shownAt.current = current
    const above = place * ROW - element.scrollTop
    if (above < 0 || above > element.clientHeight - ROW) element.scrollTop += above - element.clientHeight / 2
  }, [rows, current])

  const takeFocus = () => area.current?.querySelector<HTMLElement>(`[data-index="${first}"]`)?.focus()
  const isWanted = useRef(false)
  // Focuses the wanted row once it is listed, unless the user is writing elsewhere by then.
  useLayoutEffect(() => {
    if (!isWanted.current || focused < 0) return
    isWanted.current = false
    const { activeElement } = document
    if (activeElement === document.body || area.current?.contains(activeElement)) takeFocus()
  })

  return {
    area,
    first,
    height: rows.length * ROW,
    shown: [
      ...(entrance && first < firstRow ? [entrance] : []),
      ...inSight,
      ...(entrance && first > lastRow ? [entrance] : []),
    ],
    rowsInSight: Math.floor((area.current?.clientHeight ?? 0) / ROW),

    /** Focuses the row with this key as soon as it is listed. */
    focusRow(key: string) {
      setFocusedKey(key)
      isWanted.current = true
    },
    /** The tree itself hands the focus on to a row: dialogs give it back to the tree when the row has gone. */
    onFocus({ target, currentTarget }: FocusEvent) {
      const row = rows[findIndex(target)]
      if (target === currentTarget) takeFocus()
      else if (row) setFocusedKey(rowKey(row))
    },
  }
}

/** The row that an event belongs to, or -1. */
export function findIndex(target: EventTarget): number {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null
  return Number(row?.dataset.index ?? -1)
}

/**
 * The path of an entry. Names that are no valid text on the disk can all look the same, so their position stands before the
 * path. No path looks like that: all begin with a separator or a drive.
 */
export function rowKey({ entry, path, position, note }: TreeRow): string {
  if (!entry) return `${note} ${path}`
  return entry.name.includes('\ufffd') ? `${position} ${path}` : path
}
