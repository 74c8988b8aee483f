/*
 * Gives the packed arrays of a sheet the face of a grid. A cell is looked up by binary search
 * within its row, and the place found leads to its slice of the one long text and to its kind,
 * which holds the format and flags. Formats are built at first use and shared by their code.
 */
import { type CellFormat, createCellFormat } from '../formats/cell-format.ts'
import type { Grid } from '../grid.ts'
import type { PackedSheet } from './packed-sheet.ts'

export interface ReadGrid extends Grid {
  /** The format of a cell, or of its column where the file has no such cell. */
  format(row: number, column: number): CellFormat
  /** A number that is typed there is to be a text. */
  keepsText(row: number, column: number): boolean
}

export function unpackSheet(sheet: PackedSheet): ReadGrid {
  const { rowCount, columnCount, firstColumn, rowStarts, columns, starts, ends, text } = sheet
  const formats = new Map<string | number, CellFormat>()
  const formatOf = (code: string | number = 0) => {
    const format = formats.get(code) ?? createCellFormat(code, sheet.isFrom1904)
    formats.set(code, format)
    return format
  }
  // Needs the cells of a row sorted by column, between its start and that of the next row. For a
  // row past the end the upper bound is -1, so the loop does not run.
  const find = (row: number, column: number): number | undefined => {
    let low = rowStarts[row] ?? 0
    let high = (rowStarts[row + 1] ?? 0) - 1
    while (low <= high) {
      const middle = (low + high) >> 1
      const found = columns[middle] ?? 0
      if (found === column) return middle
      if (found < column) low = middle + 1
      else high = middle - 1
    }
    return undefined
  }
  const kindAt = (at: number) => sheet.kinds[sheet.kindOf[at] ?? 0]
  const write = (row: number, column: number, way: 'show' | 'write') => {
    const at = find(row, column)
    if (at === undefined) return ''
    const value = text.slice(starts[at], ends[at])
    const kind = kindAt(at)
    return !value || kind?.isText ? value : formatOf(kind?.format)[way](Number(value))
  }
  return {
    rowCount,
    columnCount,
    cell: (row, column) => write(row, column, 'show'),
    entry: (row, column) => write(row, column, 'write'),
    format(row, column) {
      const at = find(row, column)
      if (at !== undefined) return formatOf(kindAt(at)?.format)
      // Column formats count from the first column of the file, the grid from the first one in
      // use.
      const place = firstColumn + column
      return formatOf(sheet.columnFormats.find(({ first, last }) => first <= place && place <= last)?.format)
    },
    keepsText(row, column) {
      const at = find(row, column)
      return at !== undefined && kindAt(at)?.keepsText === true
    },
  }
}
