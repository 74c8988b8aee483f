/** A sheet of a workbook with the user's changes beside it: what they have not touched is never written. */
import type { Grid } from './grid.ts'
import { type PackedSheet, unpackSheet } from './workbook/packed-sheet.ts'
import type { ChangedSheet } from './workbook/workbook-request.ts'

export interface EditedSheet {
  read: PackedSheet
  grid: Grid
  /** By row as it was read; added rows are counted on from the last one. */
  texts: ReadonlyMap<number, ReadonlyMap<number, string>>
  /** Which of them are there, in their order. */
  rows: readonly number[]
}

export function openSheet(read: PackedSheet): EditedSheet {
  const rows = Array.from({ length: read.rowCount }, (_, row) => row)
  return { read, grid: unpackSheet(read), texts: new Map(), rows }
}

export function setCell(sheet: EditedSheet, row: number, column: number, text: string): EditedSheet {
  const id = sheet.rows[row]
  // A number that only looks the same would be written as another kind of value.
  if (id === undefined || sheet.grid.cell(row, column) === text) return sheet
  const texts = new Map(sheet.texts).set(id, new Map(sheet.texts.get(id)).set(column, text))
  return withGrid({ ...sheet, texts })
}

export function addRow(sheet: EditedSheet): EditedSheet {
  const next = Math.max(sheet.read.rowCount, (sheet.rows.at(-1) ?? -1) + 1)
  return withGrid({ ...sheet, rows: [...sheet.rows, next] })
}

/** The only row stays. */
export function deleteRow(sheet: EditedSheet, row: number): EditedSheet {
  const id = sheet.rows[row]
  if (id === undefined || sheet.rows.length === 1) return sheet
  // A row that is added later may get the same number.
  const texts = new Map(sheet.texts)
  texts.delete(id)
  return withGrid({ ...sheet, texts, rows: sheet.rows.toSpliced(row, 1) })
}

function withGrid(sheet: EditedSheet): EditedSheet {
  const { read, texts, rows } = sheet
  const untouched = unpackSheet(read)
  const cell = (row: number, column: number) => {
    const id = rows[row] ?? -1
    return texts.get(id)?.get(column) ?? untouched.cell(id, column)
  }
  return { ...sheet, grid: { rowCount: rows.length, columnCount: read.columnCount, cell } }
}

/** As the file counts them; nothing when all is as it was. */
export function changesOf(index: number, { read, texts, rows }: EditedSheet): ChangedSheet | undefined {
  const { firstRow, firstColumn, rowCount } = read
  const left = new Set(rows)
  const deletedRows = Array.from({ length: rowCount }, (_, row) => row)
    .filter((row) => !left.has(row))
    .map((row) => firstRow + row)
  const written = new Map<number, ReadonlyMap<number, string>>()
  const added = rows.filter((row) => row >= rowCount)
  for (const [id, cells] of texts) {
    const row = firstRow + (id < rowCount ? id : rowCount + added.indexOf(id))
    written.set(row, new Map(Array.from(cells, ([column, text]) => [firstColumn + column, text])))
  }
  return written.size || deletedRows.length ? { index, texts: written, deletedRows } : undefined
}
