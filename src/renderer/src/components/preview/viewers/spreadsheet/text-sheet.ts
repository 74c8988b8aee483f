/**
 * A delimited text that is being edited, with its history. The history holds the rows that a change has touched, not
 * whole texts: a hundred changes to a file of 30 MB would take 3 GB.
 */
import { type FileText, laterText } from '../../file-text.ts'
import {
  appendRow,
  blankLinesBehind,
  type DelimitedText,
  lineBreakOf,
  parseCSV,
  readFields,
  setField,
  type TextRow,
  toCSV,
} from './delimited-text.ts'
import type { Grid } from './grid.ts'

interface Change {
  row: number
  before: TextRow[]
  after: TextRow[]
  /** What stands before the first row, when the change touches that too. */
  heads?: { before: string; after: string } | undefined
}

export interface TextSheet {
  text: FileText
  grid: Grid
  content: DelimitedText
  changes: Change[]
  /** How many of `changes` the grid shows. Those behind them were undone. */
  index: number
}

export function openTextSheet(text: string, isTabbed = false): TextSheet {
  const content = parseCSV(text, isTabbed)
  return { text, content, grid: gridOf(content), changes: [], index: 0 }
}

export function setCell(sheet: TextSheet, row: number, column: number, value: string) {
  const before = sheet.content.rows[row]
  if (!before) return sheet
  const after = setField(before, column, value, sheet.content.separator)
  return after === before ? sheet : record(sheet, { row, before: [before], after: [after] })
}

export function addRow(sheet: TextSheet): TextSheet {
  const { rows, separator } = sheet.content
  const last = rows.at(-1)
  const after = appendRow(last, sheet.grid.columnCount, separator, lineBreakOf(sheet.content))
  return record(sheet, { row: Math.max(0, rows.length - 1), before: last ? [last] : [], after })
}

/** The only row of a table cannot be deleted. */
export function deleteRow(sheet: TextSheet, row: number): TextSheet {
  const { rows, head, separator } = sheet.content
  const gone = rows[row]
  if (!gone || rows.length === 1) return sheet
  const blank = blankLinesBehind(gone, separator)
  const previous = rows[row - 1]
  if (!previous) {
    return record(sheet, { row, before: [gone], after: [], heads: { before: head, after: head + blank } })
  }
  const after = blank ? { ...previous, text: previous.text + blank } : previous
  return record(sheet, { row: row - 1, before: [previous, gone], after: [after] })
}

export function undo(sheet: TextSheet): TextSheet {
  const change = sheet.changes[sheet.index - 1]
  if (!change) return sheet
  const { row, before, after, heads } = change
  const undoing = {
    row,
    before: after,
    after: before,
    heads: heads && { before: heads.after, after: heads.before },
  }
  return { ...apply(sheet, undoing), index: sheet.index - 1 }
}

export function redo(sheet: TextSheet): TextSheet {
  const change = sheet.changes[sheet.index]
  return change ? { ...apply(sheet, change), index: sheet.index + 1 } : sheet
}

function record(sheet: TextSheet, change: Change): TextSheet {
  const changes = [...sheet.changes.slice(0, sheet.index), change]
  return { ...apply(sheet, change), changes, index: changes.length }
}

function apply(sheet: TextSheet, { row, before, after, heads }: Change): TextSheet {
  const { head, rows, separator } = sheet.content
  const content = {
    separator,
    head: heads?.after ?? head,
    rows: rows.toSpliced(row, before.length, ...after),
  }
  const length = sheet.text.length + content.head.length - head.length + lengthOf(after) - lengthOf(before)
  return { ...sheet, content, text: laterText(length, () => toCSV(content)), grid: gridOf(content) }
}

const lengthOf = (rows: TextRow[]) => rows.reduce((length, { text }) => length + text.length, 0)

/** Rows are taken apart when they are drawn: that is far less work than all of them, and far less memory. */
function gridOf({ rows, separator }: DelimitedText): Grid {
  const known = new Map<number, string[]>()
  const read = (index: number) => {
    const row = rows[index]
    if (!row) return []
    if (known.size > 500) known.clear()
    const cells = readFields(row, separator).map(({ value }) => value)
    known.set(index, cells)
    return cells
  }
  const cell = (row: number, column: number) => (known.get(row) ?? read(row))[column] ?? ''
  return {
    rowCount: rows.length,
    columnCount: rows.reduce((most, { fieldCount }) => Math.max(most, fieldCount), 1),
    cell,
    entry: cell,
  }
}
