import type { KeyboardEvent } from 'react'

/** A cell; the column behind the last one is that of the button which deletes the row. */
export interface Place {
  row: number
  column: number
}

interface Extent {
  rowCount: number
  columnCount: number
  /** How many rows a page has. */
  pageRows: number
  canDelete: boolean
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>

/** Where the key leads from a cell; undefined when it is not for moving. */
export function moveByKey(place: Place, press: KeyPress, extent: Extent): Place | undefined {
  const { row, column } = place
  const { pageRows, canDelete } = extent
  const lastRow = extent.rowCount - 1
  const lastColumn = extent.columnCount - 1
  const isFar = press.ctrlKey || press.metaKey
  if (press.altKey || (isFar && press.key !== 'Home' && press.key !== 'End')) return undefined
  switch (press.key) {
    case 'ArrowUp':
      return { row: Math.max(0, row - 1), column }
    case 'ArrowDown':
      return { row: Math.min(lastRow, row + 1), column }
    case 'ArrowLeft':
      return { row, column: Math.max(0, column - 1) }
    case 'ArrowRight':
      return { row, column: Math.min(canDelete ? lastColumn + 1 : lastColumn, column + 1) }
    case 'PageUp':
      return { row: Math.max(0, row - pageRows), column }
    case 'PageDown':
      return { row: Math.min(lastRow, row + pageRows), column }
    case 'Home':
      return { row: isFar ? 0 : row, column: 0 }
    case 'End':
      return { row: isFar ? lastRow : row, column: lastColumn }
    default:
      return undefined
  }
}

/** With AltGr many keyboards write signs such as @, and report it as Ctrl and Alt. */
export function isTyping(event: KeyboardEvent): boolean {
  const isCommand = event.ctrlKey || event.metaKey || event.altKey
  return event.key.length === 1 && (!isCommand || event.getModifierState('AltGraph'))
}
