/**
 * The values of a sheet on their way from the worker to the page: one text and some lists of numbers, which take no
 * time to hand over, where a million cells would hold the page up. It has no more cells than the file, however far
 * apart these lie, and a text that many cells share stands in it once.
 */

export interface PackedSheet {
  /** Where the used range begins, counted from 0. */
  firstRow: number
  firstColumn: number
  rowCount: number
  columnCount: number
  /** By row, the index of its first cell. The row ends where the next one starts. */
  rowStarts: Uint32Array
  /** By cell. */
  columns: Uint32Array
  starts: Uint32Array
  ends: Uint32Array
  text: string
  kinds: CellKind[]
  /** By cell, its index in `kinds`. */
  kindOf: Uint16Array
  /** The formats of cells that the file does not have, by their columns. */
  columnFormats: ColumnFormat[]
  /** How its dates are counted. */
  isFrom1904: boolean
  /** A cell without a format can be given one, as when a date is typed into it. */
  takesFormats: boolean
  /** The sheet also has charts, pictures or comments, which are not shown here. */
  hasMore: boolean
}

/** Properties that many cells share, stored once for all of them. */
export interface CellKind {
  /** The format in which numbers are shown: a code, or the number of a built-in one. */
  format: string | number
  /** What it holds is no number, even if it looks like one. */
  isText: boolean
  /** The cell was typed as a text, so a number that takes its place is one too, such as the code of an article. */
  keepsText: boolean
}

export interface ColumnFormat {
  first: number
  last: number
  format: string | number
}

export interface CellText {
  start: number
  end: number
}

/**
 * Sheets end here in spreadsheet programs. A file may claim any size, and each row takes a little memory even when it is
 * empty.
 */
const MOST_ROWS = 1_048_576
const MOST_COLUMNS = 16_384

interface PackedCell {
  row: number
  column: number
  text: CellText
  kind: number
}

const GENERAL: CellKind = { format: 0, isText: false, keepsText: false }
const NO_TEXT: CellText = { start: 0, end: 0 }

/** Takes texts and cells in any order. */
export function createPacker() {
  const pieces: string[] = []
  let length = 0
  const cells: PackedCell[] = []
  const kinds: CellKind[] = []
  /**
   * The indexes of `kinds`, by format and then by their two other properties: with a list to search, a large sheet would
   * take too long.
   */
  const known = new Map<string | number, number[]>()
  return {
    addText(text: string): CellText {
      pieces.push(text)
      length += text.length
      return { start: length - text.length, end: length }
    },
    addCell(row: number, column: number, text = NO_TEXT, kind = GENERAL) {
      if (row >= MOST_ROWS || column >= MOST_COLUMNS) return
      const numbers = known.get(kind.format) ?? []
      known.set(kind.format, numbers)
      const which = Number(kind.isText) * 2 + Number(kind.keepsText)
      numbers[which] ??= kinds.push(kind) - 1
      cells.push({ row, column, text, kind: numbers[which] })
    },
    pack: (facts?: Partial<PackedSheet>): PackedSheet => ({
      ...packCells(cells),
      text: pieces.join(''),
      kinds,
      columnFormats: [],
      isFrom1904: false,
      takesFormats: false,
      hasMore: false,
      ...facts,
    }),
  }
}

function packCells(all: PackedCell[]) {
  let [firstRow, lastRow, firstColumn, lastColumn] = [MOST_ROWS, -1, MOST_COLUMNS, -1]
  for (const { row, column, text } of all) {
    if (text.end === text.start) continue
    firstRow = Math.min(firstRow, row)
    lastRow = Math.max(lastRow, row)
    firstColumn = Math.min(firstColumn, column)
    lastColumn = Math.max(lastColumn, column)
  }
  if (lastRow < 0) firstRow = firstColumn = 0
  // Empty cells widen no sheet.
  const cells = all
    .filter(
      ({ row, column }) => row >= firstRow && row <= lastRow && column >= firstColumn && column <= lastColumn,
    )
    .sort((a, b) => a.row - b.row || a.column - b.column)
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
    kindOf: Uint16Array.from(cells, ({ kind }) => kind),
  }
}

export const partsToTransfer = ({ rowStarts, columns, starts, ends, kindOf }: PackedSheet) =>
  [rowStarts, columns, starts, ends, kindOf].map(({ buffer }) => buffer)
