/**
 * Text whose fields are parted by one sign, which is found by looking at the text. Each row keeps its own piece of the text,
 * so that a change rewrites one field and leaves all others as their author wrote them.
 */
import { findClosingQuote, findSeparator } from './find-separator.ts'

export interface TextRow {
  /** With its line break, and the blank lines behind it, which are no rows. */
  text: string
  fieldCount: number
}

/** What stands before the first row, and the rows. */
export interface DelimitedText {
  head: string
  rows: TextRow[]
  separator: string
}

interface Field {
  value: string
  /** Where it stands in the text of its row, with its quotes. */
  start: number
  end: number
  /** The field's last quote is never closed, so the field goes on to the end of the text. */
  isOpen: boolean
}

const QUOTE = 34
const LINE_FEED = 10
const CARRIAGE_RETURN = 13

export function parseCSV(text: string, isTabbed = false): DelimitedText {
  const rows: TextRow[] = []
  const { begin, separator } = findSeparator(text, isTabbed)
  const parting = separator.charCodeAt(0)
  let head = text
  /** Where the last row with a content begins, and how many fields it has. */
  let rowStart = -1
  let rowFields = 0
  let lineStart = begin
  let fieldStart = begin
  let fieldCount = 1
  let hasContent = false
  const endLine = (next: number) => {
    if (hasContent) {
      if (rowStart < 0) head = text.slice(0, lineStart)
      else rows.push({ text: text.slice(rowStart, lineStart), fieldCount: rowFields })
      rowStart = lineStart
      rowFields = fieldCount
    }
    lineStart = fieldStart = next
    fieldCount = 1
    hasContent = false
  }
  for (let at = begin; at < text.length; at++) {
    const character = text.charCodeAt(at)
    if (character === QUOTE) {
      const closing = findClosingQuote(text, at, fieldStart)
      hasContent ||= closing !== at + 1
      at = closing
    } else if (character === parting) {
      fieldCount++
      fieldStart = at + 1
    } else if (character === LINE_FEED || character === CARRIAGE_RETURN) {
      if (character === CARRIAGE_RETURN && text.charCodeAt(at + 1) === LINE_FEED) at++
      endLine(at + 1)
    } else hasContent = true
  }
  endLine(text.length)
  if (rowStart >= 0) rows.push({ text: text.slice(rowStart), fieldCount: rowFields })
  return { head, rows, separator }
}

/** Gives the text in pieces, so that a long file does not hold up the page. */
export function* toCSV({ head, rows }: Pick<DelimitedText, 'head' | 'rows'>): Generator<string> {
  yield head
  for (let at = 0; at < rows.length; at += 5000) {
    yield rows
      .slice(at, at + 5000)
      .map(({ text }) => text)
      .join('')
  }
}

export function readFields(row: TextRow, separator: string): Field[] {
  const { text } = row
  const parting = separator.charCodeAt(0)
  const fields: Field[] = []
  let value = ''
  let start = 0
  let plainFrom = 0
  let isOpen = false
  let at = 0
  for (; at < text.length; at++) {
    const character = text.charCodeAt(at)
    if (character === QUOTE) {
      const closing = findClosingQuote(text, at, start)
      if (closing === at) continue
      isOpen = closing === text.length
      value += text.slice(plainFrom, at) + text.slice(at + 1, closing).replaceAll('""', '"')
      at = closing
      plainFrom = Math.min(closing + 1, text.length)
    } else if (character === parting) {
      fields.push({ value: value + text.slice(plainFrom, at), start, end: at, isOpen })
      value = ''
      start = plainFrom = at + 1
    } else if (character === LINE_FEED || character === CARRIAGE_RETURN) break
  }
  const end = Math.min(at, text.length)
  fields.push({ value: value + text.slice(plainFrom, end), start, end, isOpen })
  return fields
}

function writeField(value: string, separator: string): string {
  // Where commas part the fields, one with a semicolon gets quotes as well: a bare semicolon could be taken for what parts
  // them.
  const special = separator === ',' ? /[";\t\r\n]/ : /["\t\r\n]/
  return value.includes(separator) || special.test(value) ? `"${value.replaceAll('"', '""')}"` : value
}

/** A row that is too short for `column` gets the missing fields. */
export function setField(row: TextRow, column: number, value: string, separator: string): TextRow {
  const fields = readFields(row, separator)
  const field = fields[column]
  if (field?.value === value) return row
  const last = fields.at(-1)
  const { start, end } = field ?? { start: last?.end ?? 0, end: last?.end ?? 0 }
  const missing = Math.max(0, column + 1 - fields.length)
  // An open quote is closed first, since it would take the new fields for its own text.
  const closing = missing && last?.isOpen ? '"' : ''
  const text =
    row.text.slice(0, start) +
    closing +
    separator.repeat(missing) +
    writeField(value, separator) +
    row.text.slice(end)
  return { text, fieldCount: fields.length + missing }
}

/**
 * Answers the last row, `before`, and the new one. If `before` has no line break it gets one, and the new row has none, so
 * that the file ends as it did.
 */
export function appendRow(
  before: TextRow | undefined,
  fieldCount: number,
  separator: string,
  lineBreak: string,
) {
  const row = { text: separator.repeat(fieldCount - 1), fieldCount }
  if (!before) return [row]
  const isOpen = readFields(before, separator).at(-1)?.isOpen
  if (/[\r\n]$/.test(before.text) && !isOpen) return [before, { ...row, text: row.text + lineBreak }]
  return [{ ...before, text: before.text + (isOpen ? '"' : '') + lineBreak }, row]
}

/** The blank lines behind a row, which stay when the row is deleted. */
export const blankLinesBehind = (row: TextRow, separator: string) =>
  behindFields(row, separator).replace(LINE_BREAK, '')

/** The line break that new rows get: the first row's. */
export const lineBreakOf = ({ rows: [first], separator }: DelimitedText) =>
  (first && LINE_BREAK.exec(behindFields(first, separator))?.[0]) ?? '\n'

const LINE_BREAK = /^(?:\r\n|\r|\n)/

const behindFields = (row: TextRow, separator: string) =>
  row.text.slice(readFields(row, separator).at(-1)?.end)
