/**
 * The values of a sheet on their way from the worker to the page: one text and some lists of numbers, which take no
 * time to hand over, where a million cells would hold the page up. It has no more cells than the file, however far
 * apart these lie, and a text that many cells share stands in it once.
 */
import type { Grid } from '../grid.ts'

export interface PackedSheet {
  /** Where the used range begins, counted from 0. */
  firstRow: number
  firstColumn: number
  rowCount: number
  columnCount: number
  /** By row, its first cell; the next row's is behind its last one. */
  rowStarts: Uint32Array
  /** By cell. */
  columns: Uint32Array
  starts: Uint32Array
  ends: Uint32Array
  text: string
}

export interface CellText {
  start: number
  end: number
}

/** As far as sheets go. A file may say anything, and each row takes a little memory even when it is empty. */
const MOST_ROWS = 1_048_576
const MOST_COLUMNS = 16_384

/** Takes texts and cells in any order. */
export function createPacker() {
  const pieces: string[] = []
  let length = 0
  const cells: { row: number; column: number; text: CellText }[] = []
  return {
    addText(text: string): CellText {
      pieces.push(text)
      length += text.length
      return { start: length - text.length, end: length }
    },
    addCell(row: number, column: number, text: CellText) {
      if (text.end === text.start || row >= MOST_ROWS || column >= MOST_COLUMNS) return
      cells.push({ row, column, text })
    },
    pack: () => packCells(cells, pieces.join('')),
  }
}

function packCells(cells: { row: number; column: number; text: CellText }[], text: string): PackedSheet {
  cells.sort((a, b) => a.row - b.row || a.column - b.column)
  const firstRow = cells[0]?.row ?? 0
  const lastRow = cells.at(-1)?.row ?? -1
  const firstColumn = cells.reduce((least, { column }) => Math.min(least, column), cells[0]?.column ?? 0)
  const lastColumn = cells.reduce((most, { column }) => Math.max(most, column), 0)
  const rowCount = lastRow - firstRow + 1
  const rowStarts = new Uint32Array(rowCount + 1)
  for (const { row } of cells) rowStarts[row - firstRow + 1] = (rowStarts[row - firstRow + 1] ?? 0) + 1
  for (let row = 1; row <= rowCount; row++) rowStarts[row] = (rowStarts[row] ?? 0) + (rowStarts[row - 1] ?? 0)
  return {
    firstRow,
    firstColumn,
    rowCount,
    columnCount: Math.max(1, lastColumn - firstColumn + 1),
    rowStarts,
    columns: Uint32Array.from(cells, ({ column }) => column - firstColumn),
    starts: Uint32Array.from(cells, (cell) => cell.text.start),
    ends: Uint32Array.from(cells, (cell) => cell.text.end),
    text,
  }
}

export const partsToTransfer = ({ rowStarts, columns, starts, ends }: PackedSheet) =>
  [rowStarts, columns, starts, ends].map(({ buffer }) => buffer)

export function unpackSheet(sheet: PackedSheet): Grid {
  const { rowCount, columnCount, rowStarts, columns, starts, ends, text } = sheet
  return {
    rowCount,
    columnCount,
    cell(row, column) {
      let low = rowStarts[row] ?? 0
      let high = (rowStarts[row + 1] ?? 0) - 1
      while (low <= high) {
        const middle = (low + high) >> 1
        const found = columns[middle] ?? 0
        if (found === column) return text.slice(starts[middle], ends[middle])
        if (found < column) low = middle + 1
        else high = middle - 1
      }
      return ''
    },
  }
}
