/** A sheet of a workbook with the user's changes beside it: what they have not touched is never written. */
import { type CellFormat, createCellFormat, GENERAL } from './formats/cell-format.ts'
import { findFormat } from './formats/find-format.ts'
import type { Grid } from './grid.ts'
import type { CellValue, CellValues } from './workbook/cell-values.ts'
import type { PackedSheet } from './workbook/packed-sheet.ts'
import { type ReadGrid, unpackSheet } from './workbook/unpack-sheet.ts'
import type { ChangedSheet, Editing } from './workbook/workbook-request.ts'

interface Cells {
  /** What the user has typed, by the row's number when the file was read. Added rows are counted on from the last one. */
  values: CellValues
  /** The numbers of the rows that are there, in their order. */
  rows: readonly number[]
}

export interface EditedSheet extends Cells {
  read: PackedSheet
  untouched: ReadGrid
  /** What formulas have come to since the user saved their changes: the file that was read has the old results. */
  results: CellValues
  grid: Grid
  /** The cells before each change, the latest last. */
  past: readonly Cells[]
  undone: readonly Cells[]
}

export function openSheet(read: PackedSheet): EditedSheet {
  const rows = Array.from({ length: read.rowCount }, (_, row) => row)
  const untouched = unpackSheet(read)
  const none = new Map()
  return { read, untouched, grid: untouched, values: none, results: none, rows, past: [], undone: [] }
}

/**
 * Shows new results of formulas in a sheet. `rows` are the sheet's rows when it was saved: the results are counted as in the
 * saved file.
 */
export function showResults(sheet: EditedSheet, results: CellValues, rows = sheet.rows): EditedSheet {
  const { firstRow, firstColumn } = sheet.read
  const own = new Map<number, ReadonlyMap<number, CellValue>>()
  for (const [row, cells] of results) {
    const id = rows[row - firstRow]
    if (id !== undefined)
      own.set(id, new Map(Array.from(cells, ([column, value]) => [column - firstColumn, value])))
  }
  return withGrid({ ...sheet, results: own })
}

export function setCell(sheet: EditedSheet, row: number, column: number, typed: string): EditedSheet {
  const id = sheet.rows[row]
  // Typing what is there already changes nothing. Read anew, it could become another kind of value, such as a number in
  // place of a text.
  if (id === undefined || sheet.grid.entry(row, column) === typed) return sheet
  const values = new Map(sheet.values).set(
    id,
    new Map(sheet.values.get(id)).set(column, readValue(sheet, id, column, typed)),
  )
  return change(sheet, { values, rows: sheet.rows })
}

function readValue(sheet: EditedSheet, id: number, column: number, typed: string): CellValue {
  const { read, untouched, values } = sheet
  const before = values.get(id)?.get(column)
  const format = formatOf(sheet, id, column, before)
  const value = format.read(typed)
  if (untouched.keepsText(id, column)) return typeof GENERAL.read(typed) === 'number' ? typed : value
  const isFree = read.takesFormats && formatOf(sheet, id, column) === GENERAL
  const found = isFree && findFormat(typed, read.isFrom1904)
  return found || (typeof before === 'object' && typeof value === 'number' ? { ...before, value } : value)
}

const nextRow = ({ read, rows }: EditedSheet) => Math.max(read.rowCount, (rows.at(-1) ?? -1) + 1)

/** Sheets of .xls files end sixteen times earlier than those of .xlsx files. */
export const isFull = (sheet: EditedSheet, editing: Editing) =>
  sheet.read.firstRow + nextRow(sheet) >= (editing === 'all' ? 1_048_576 : 65_536)

export const addRow = (sheet: EditedSheet): EditedSheet =>
  change(sheet, { values: sheet.values, rows: [...sheet.rows, nextRow(sheet)] })

/** The only row of a sheet cannot be deleted. */
export function deleteRow(sheet: EditedSheet, row: number): EditedSheet {
  const id = sheet.rows[row]
  if (id === undefined || sheet.rows.length === 1) return sheet
  // The row's values go as well, since a row that is added later may get the same number.
  const values = new Map(sheet.values)
  values.delete(id)
  return change(sheet, { values, rows: sheet.rows.toSpliced(row, 1) })
}

const cellsOf = ({ values, rows }: Cells): Cells => ({ values, rows })

const change = (sheet: EditedSheet, cells: Cells) =>
  withGrid({ ...sheet, ...cells, past: [...sheet.past, cellsOf(sheet)], undone: [] })

export function undo(sheet: EditedSheet): EditedSheet {
  const cells = sheet.past.at(-1)
  if (!cells) return sheet
  return withGrid({
    ...sheet,
    ...cells,
    past: sheet.past.slice(0, -1),
    undone: [...sheet.undone, cellsOf(sheet)],
  })
}

export function redo(sheet: EditedSheet): EditedSheet {
  const cells = sheet.undone.at(-1)
  if (!cells) return sheet
  return withGrid({
    ...sheet,
    ...cells,
    past: [...sheet.past, cellsOf(sheet)],
    undone: sheet.undone.slice(0, -1),
  })
}

function withGrid(sheet: EditedSheet): EditedSheet {
  const { read, untouched, values, results, rows } = sheet
  // The grid must not hold on to `sheet`, which still has the previous grid: each grid would keep all earlier ones in
  // memory.
  const formats = { read, untouched }
  const write = (row: number, column: number, way: 'show' | 'write') => {
    const id = rows[row] ?? -1
    const value = values.get(id)?.get(column) ?? results.get(id)?.get(column)
    if (value !== undefined && typeof value !== 'string') {
      return formatOf(formats, id, column, value)[way](typeof value === 'number' ? value : value.value)
    }
    return value ?? (way === 'show' ? untouched.cell(id, column) : untouched.entry(id, column))
  }
  const grid: Grid = {
    rowCount: rows.length,
    columnCount: read.columnCount,
    cell: (row, column) => write(row, column, 'show'),
    entry: (row, column) => write(row, column, 'write'),
  }
  return { ...sheet, grid }
}

/**
 * Added rows get the formats of the last row that was read, unless that is the only one: it holds the names of the columns.
 */
const hasPattern = ({ rowCount }: PackedSheet) => rowCount > 1

function formatOf(
  { read, untouched }: Pick<EditedSheet, 'read' | 'untouched'>,
  id: number,
  column: number,
  value?: CellValue,
): CellFormat {
  if (typeof value === 'object') return createCellFormat(value.format, read.isFrom1904)
  const isAdded = id >= read.rowCount
  return untouched.format(isAdded ? (hasPattern(read) ? read.rowCount - 1 : -1) : id, column)
}

/** The changes, with rows and columns counted as in the file; undefined when nothing has changed. */
export function changesOf(index: number, { read, values, rows }: EditedSheet): ChangedSheet | undefined {
  const { firstRow, firstColumn, rowCount } = read
  const left = new Set(rows)
  const deletedRows = Array.from({ length: rowCount }, (_, row) => row)
    .filter((row) => !left.has(row))
    .map((row) => firstRow + row)
  const written = new Map<number, ReadonlyMap<number, CellValue>>()
  const added = rows.filter((row) => row >= rowCount)
  for (const [id, cells] of values) {
    const row = firstRow + (id < rowCount ? id : rowCount + added.indexOf(id))
    written.set(row, new Map(Array.from(cells, ([column, value]) => [firstColumn + column, value])))
  }
  if (!written.size && !deletedRows.length) return undefined
  const patternRow = hasPattern(read) ? firstRow + rowCount - 1 : undefined
  return { index, values: written, deletedRows, patternRow }
}
