/**
 * The records of an .xls workbook. A changed cell gets a record of its own, and all others are copied as they are: no
 * package keeps what it does not know.
 */
import type { CellPlace } from './cell-name.ts'
import { type CellValues, plainValue, refuseFormulaOfMany } from './cell-values.ts'
import type { ChangedSheet } from './workbook-request.ts'

export const BEGIN = 0x809
const END = 0x0a
export const SHEET = 0x85
const STRINGS = 0xfc
export const CONTINUE = 0x3c
const DIMENSIONS = 0x200
const ROW = 0x208
export const FORMULA = 0x06
const NUMBER = 0x203
const SHARED_TEXT = 0xfd
const MANY_NUMBERS = 0xbd
const SHORT_NUMBER = 0x27e
const MANY_BLANKS = 0xbe
export const BLANK = 0x201
export const RESULT_TEXT = 0x207
const CALCULATED_BY = 0x1c1
const PASSWORD = 0x2f
/** Records behind the first cell of a formula for several cells, which hold that formula. */
const FORMULA_OF_MANY = new Set([0x4bc, 0x221, 0x236])
/** Cells with texts, truth values or errors. */
const OTHER_CELLS = [0x204, 0xd6, 0x205]
const CELLS = new Set([FORMULA, NUMBER, SHARED_TEXT, SHORT_NUMBER, BLANK, ...OTHER_CELLS])
const MANY_CELLS = new Set([MANY_NUMBERS, MANY_BLANKS])
/** Records that say where others lie. They are left out, since that is no longer true and readers do without. */
const PLACES = new Set([0x20b, 0xd7, 0xff])

const USUAL_FORMAT = 15
const LONGEST_RECORD = 8224

export interface Record {
  type: number
  data: DataView
  /** The record's place in the stream that was read. For new ones it is `NEW` or `NEW_TEXT`. */
  offset: number
}

export const NEW = -1
/** A new cell that names a text by its place among the new texts. */
const NEW_TEXT = -2

interface Cell extends CellPlace {
  records: Record[]
}

interface ChangedCell extends CellPlace {
  value: string | number
}

/** Only workbooks in the format of 1997 can be written, and none that is locked by a password. */
export function canWrite(stream: Uint8Array): boolean {
  const [first, second] = readRecords(stream)
  return first?.type === BEGIN && first.data.getUint16(0, true) === 0x600 && second?.type !== PASSWORD
}

export function writeXlsCells(stream: Uint8Array, changed: ChangedSheet[]): Uint8Array {
  const records = readRecords(stream)
  const places = records.filter(({ type }) => type === SHEET)
  const texts: string[] = []
  const written: Record[][] = []
  for (let at = 0; at < records.length; ) {
    const end = findEnd(records, at)
    const part = records.slice(at, end)
    const index = places.findIndex(({ data }) => data.getUint32(0, true) === records[at]?.offset)
    const change = changed.find((sheet) => sheet.index === index)
    written.push(change ? writeSheet(part, change, texts) : part)
    at = end
  }
  return joinRecords(addTexts(written.flat(), texts))
}

export function readRecords(stream: Uint8Array): Record[] {
  const view = new DataView(stream.buffer, stream.byteOffset, stream.byteLength)
  const records: Record[] = []
  for (let offset = 0; offset + 4 <= stream.length; ) {
    const type = view.getUint16(offset, true)
    const length = Math.min(view.getUint16(offset + 2, true), stream.length - offset - 4)
    // The rest of the stream is padding.
    if (!type && !length) break
    records.push({ type, offset, data: new DataView(stream.buffer, stream.byteOffset + offset + 4, length) })
    offset += 4 + length
  }
  return records
}

/** Charts stand within the sheet that shows them, each with a beginning and an end of its own. */
export function findEnd(records: Record[], from: number): number {
  let depth = 0
  for (let at = from; at < records.length; at++) {
    if (records[at]?.type === BEGIN) depth++
    else if (records[at]?.type === END && --depth <= 0) return at + 1
  }
  return records.length
}

function writeSheet(records: Record[], { values, patternRow }: ChangedSheet, texts: string[]): Record[] {
  const changes = [...values].flatMap(([row, cells]) =>
    [...cells].map(([column, value]) => ({ row, column, value: plainValue(value) })),
  )
  // Charts come behind the sheet's cells and hold copies of some, which must not be taken for the cells.
  const chart = records.findIndex(({ type }, at) => at > 0 && type === BEGIN)
  const own = chart < 0 ? records : records.slice(0, chart)
  const last = own.findLastIndex(
    ({ type }) => CELLS.has(type) || MANY_CELLS.has(type) || type === ROW || type === DIMENSIONS,
  )
  const counts = countCells(own, changes)
  const there = new Map(changes.map((change) => [placeOf(change), change]))
  const waiting = changes.filter((change) => !counts.get(placeOf(change))).sort(compare)
  const written: Record[] = []
  /** By column, how the cells of new rows look. */
  const pattern = new Map<number, number>()
  const writeBefore = (place: CellPlace) => {
    for (let next = waiting[0]; next && compare(next, place) < 0; next = waiting[0]) {
      waiting.shift()
      const isNew = patternRow !== undefined && next.row > patternRow
      written.push(createCell(next, (isNew && pattern.get(next.column)) || USUAL_FORMAT, texts))
    }
  }
  for (let at = 0; at < own.length; ) {
    const cells = readCells(own, at)
    if (!cells.length) written.push(widen(own[at] as Record, values))
    for (const cell of cells) {
      if (cell.row === patternRow) pattern.set(cell.column, formatOf(cell))
      writeBefore(cell)
      const change = there.get(placeOf(cell))
      const left = (counts.get(placeOf(cell)) ?? 0) - 1
      counts.set(placeOf(cell), left)
      if (!change) written.push(...cell.records)
      else if (!left) written.push(replaceCell(cell, change, texts))
    }
    at += cells.length === 1 ? (cells[0]?.records.length ?? 1) : 1
    if (at > last) writeBefore({ row: Number.POSITIVE_INFINITY, column: 0 })
  }
  return chart < 0 ? written : [...written, ...records.slice(chart)]
}

const placeOf = ({ row, column }: CellPlace) => row * 256 + column

/**
 * How many records each changed cell has: some programs write all cells of a row as empty ones first, and the last record of
 * a cell counts.
 */
function countCells(records: Record[], changes: ChangedCell[]): Map<number, number> {
  const counts = new Map(changes.map((change) => [placeOf(change), 0]))
  for (let at = 0; at < records.length; at++) {
    for (const cell of readCells(records, at)) {
      const count = counts.get(placeOf(cell))
      if (count !== undefined) counts.set(placeOf(cell), count + 1)
    }
  }
  return counts
}

function replaceCell(cell: Cell, change: ChangedCell, texts: string[]): Record {
  const { row, records } = cell
  if (records.some(({ type }) => FORMULA_OF_MANY.has(type))) {
    throw refuseFormulaOfMany(row)
  }
  return createCell(change, formatOf(cell), texts)
}

const formatOf = ({ records: [first] }: Cell) => first?.data.getUint16(4, true) ?? USUAL_FORMAT

/** Changes the records that say how far the sheet and its rows go. */
function widen(record: Record, changes: CellValues): Record {
  const { type, data } = record
  if (type !== DIMENSIONS && type !== ROW) return record
  const copy = new DataView(copyOf(data))
  const include = (at: number, columns: Iterable<number>) => {
    for (const column of columns) {
      copy.setUint16(at, Math.min(copy.getUint16(at, true), column), true)
      copy.setUint16(at + 2, Math.max(copy.getUint16(at + 2, true), column + 1), true)
    }
  }
  if (type === ROW) include(2, changes.get(data.getUint16(0, true))?.keys() ?? [])
  else {
    for (const [row, cells] of changes) {
      copy.setUint32(0, Math.min(copy.getUint32(0, true), row), true)
      copy.setUint32(4, Math.max(copy.getUint32(4, true), row + 1), true)
      include(8, cells.keys())
    }
  }
  return { ...record, data: copy }
}

const compare = (a: CellPlace, b: CellPlace) => a.row - b.row || a.column - b.column

/**
 * Answers the cells in one record, each with a record of its own. That of a formula is followed by those that belong to it.
 */
export function readCells(records: Record[], at: number): Cell[] {
  const record = records[at]
  if (!record) return []
  const { type, data, offset } = record
  if (type === MANY_NUMBERS || type === MANY_BLANKS) {
    const size = type === MANY_NUMBERS ? 6 : 2
    const row = data.getUint16(0, true)
    const first = data.getUint16(2, true)
    return Array.from({ length: Math.floor((data.byteLength - 6) / size) }, (_, index) => {
      const single = new DataView(new ArrayBuffer(4 + size))
      single.setUint16(0, row, true)
      single.setUint16(2, first + index, true)
      for (let byte = 0; byte < size; byte++)
        single.setUint8(4 + byte, data.getUint8(4 + index * size + byte))
      const records = [{ type: type === MANY_NUMBERS ? SHORT_NUMBER : BLANK, data: single, offset }]
      return { row, column: first + index, records }
    })
  }
  if (!CELLS.has(type)) return []
  let end = at + 1
  if (type === FORMULA) {
    while (
      FORMULA_OF_MANY.has(records[end]?.type ?? 0) ||
      records[end]?.type === RESULT_TEXT ||
      records[end]?.type === CONTINUE
    )
      end++
  }
  return [{ row: data.getUint16(0, true), column: data.getUint16(2, true), records: records.slice(at, end) }]
}

function createCell({ row, column, value }: ChangedCell, format: number, texts: string[]): Record {
  const isNumber = typeof value === 'number'
  const data = new DataView(new ArrayBuffer(value === '' ? 6 : isNumber ? 14 : 10))
  data.setUint16(0, row, true)
  data.setUint16(2, column, true)
  data.setUint16(4, format, true)
  if (value === '') return { type: BLANK, data, offset: NEW }
  if (isNumber) {
    data.setFloat64(6, value, true)
    return { type: NUMBER, data, offset: NEW }
  }
  // The text's place among the new ones. `addTexts` adds the number of those that the workbook has already.
  data.setUint32(6, texts.push(value) - 1, true)
  return { type: SHARED_TEXT, data, offset: NEW_TEXT }
}

/** Puts the new texts behind those that the workbook has, each in a record of its own, or in several when it is long. */
function addTexts(records: Record[], texts: string[]): Record[] {
  if (!texts.length) return records
  const found = records.findIndex(({ type }) => type === STRINGS)
  const at = found < 0 ? records.findIndex(({ type }) => type === END) : found
  const old = found < 0 ? undefined : records[found]
  const strings = new DataView(old ? copyOf(old.data) : new ArrayBuffer(8))
  let end = at + (old ? 1 : 0)
  while (old && records[end]?.type === CONTINUE) end++
  const count = old ? countTexts(records.slice(at, end).map(({ data }) => data)) : 0
  strings.setUint32(0, strings.getUint32(0, true) + texts.length, true)
  strings.setUint32(4, count + texts.length, true)
  for (const { offset, data } of records) {
    if (offset === NEW_TEXT) data.setUint32(6, data.getUint32(6, true) + count, true)
  }
  return [
    ...records.slice(0, at),
    { type: STRINGS, data: strings, offset: NEW },
    ...records.slice(at + (old ? 1 : 0), end),
    ...texts.flatMap(writeText),
    ...records.slice(end),
  ]
}

/**
 * Counts the texts of the workbook itself: files may claim another number than they have, and the new texts are found by
 * their places.
 */
function countTexts(parts: DataView[]): number {
  let count = 0
  let at = 8
  let [part, ...others] = parts
  const goOn = (bytes: number) => {
    at += bytes
    while (part && at >= part.byteLength) {
      at -= part.byteLength
      ;[part, ...others] = others
    }
  }
  for (goOn(0); part && at + 3 <= part.byteLength; count++) {
    let length = part.getUint16(at, true)
    let marks = part.getUint8(at + 2)
    const looks = marks & 8 ? part.getUint16(at + 3, true) * 4 : 0
    const sounds = marks & 4 ? part.getUint32(at + (marks & 8 ? 5 : 3), true) : 0
    let known = part
    goOn(3 + (marks & 8 ? 2 : 0) + (marks & 4 ? 4 : 0))
    while (part && length) {
      // Each record says anew how wide its characters are.
      if (part !== known) marks = part.getUint8(at++)
      known = part
      const width = marks & 1 ? 2 : 1
      const here = Math.min(length, Math.floor((part.byteLength - at) / width))
      if (!here) return count
      length -= here
      goOn(here * width)
    }
    goOn(looks + sounds)
  }
  return count
}

const copyOf = ({ buffer, byteOffset, byteLength }: DataView) =>
  buffer.slice(byteOffset, byteOffset + byteLength) as ArrayBuffer

/** A text is written with two bytes for each character. A mark says so anew in every record. */
function writeText(text: string): Record[] {
  const most = Math.floor((LONGEST_RECORD - 3) / 2)
  return Array.from({ length: Math.ceil(text.length / most) }, (_, index) => {
    const piece = text.slice(index * most, (index + 1) * most)
    const start = index ? 1 : 3
    const data = new DataView(new ArrayBuffer(start + piece.length * 2))
    if (!index) data.setUint16(0, text.length, true)
    data.setUint8(start - 1, 1)
    for (let at = 0; at < piece.length; at++) data.setUint16(start + at * 2, piece.charCodeAt(at), true)
    return { type: CONTINUE, data, offset: NEW }
  })
}

export function joinRecords(all: Record[]): Uint8Array {
  const records = all.filter(({ type }) => !PLACES.has(type))
  const stream = new Uint8Array(records.reduce((length, { data }) => length + 4 + data.byteLength, 0))
  const view = new DataView(stream.buffer)
  const moved = new Map<number, number>()
  const sheets: number[] = []
  let at = 0
  for (const { type, data, offset } of records) {
    view.setUint16(at, type, true)
    view.setUint16(at + 2, data.byteLength, true)
    stream.set(new Uint8Array(data.buffer, data.byteOffset, data.byteLength), at + 4)
    if (type === BEGIN) moved.set(offset, at)
    if (type === SHEET) sheets.push(at + 4)
    // The results that the file holds are those of the old values: let the program that opens it calculate them.
    if (type === CALCULATED_BY) view.setUint32(at + 8, 0, true)
    at += 4 + data.byteLength
  }
  for (const place of sheets) view.setUint32(place, moved.get(view.getUint32(place, true)) ?? 0, true)
  return stream
}
