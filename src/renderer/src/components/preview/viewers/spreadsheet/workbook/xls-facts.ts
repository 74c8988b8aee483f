/** What the records of an .xls workbook say and the package that reads it leaves out, and the results of its formulas. */
import type { CellPlace } from './cell-name.ts'
import type { CalculatedCell, Result } from './results.ts'
import {
  BEGIN,
  BLANK,
  CONTINUE,
  FORMULA,
  findEnd,
  joinRecords,
  NEW,
  RESULT_TEXT,
  type Record,
  readCells,
  readRecords,
  SHEET,
} from './xls-records.ts'

const COMMENT = 0x1c
const OBJECT = 0x5d
/** The object type of the arrow on a filter or list, which does not count as a drawing. */
const ARROW = 20
const FORMAT = 0x41e
const LINKED_FILE = 0x1ae
const LOOK = 0xe0

/** Places in the record of a formula: its result, and its marks, one of which says that there is no result yet. */
const RESULT = 6
const MARKS = 14
const NO_RESULT = 1
const KINDS = { string: 0, boolean: 1, error: 2, none: 3 }

export const ERRORS: { [code: number]: string } = {
  0: '#NULL!',
  7: '#DIV/0!',
  15: '#VALUE!',
  23: '#REF!',
  29: '#NAME?',
  36: '#NUM!',
  42: '#N/A',
}

export interface SheetFacts {
  /** Charts, pictures or comments beside its cells. */
  hasObjects: boolean
  /** The formats of empty cells: a code, or the number of a built-in one. */
  formats: (CellPlace & { format: string | number })[]
  isCalculated(row: number, column: number): boolean
}

export function readFacts(stream: Uint8Array, sheet: number): SheetFacts {
  const records = readRecords(stream)
  const place = records.filter(({ type }) => type === SHEET)[sheet]?.data.getUint32(0, true)
  const start = records.findIndex(({ offset }) => offset === place)
  const own = records.slice(start, findEnd(records, start))
  const chart = own.findIndex(({ type }, at) => at > 0 && type === BEGIN)
  const looks = readFormats(records)
  const formats: SheetFacts['formats'] = []
  const uncalculated = new Set<number>()
  const cells = chart < 0 ? own : own.slice(0, chart)
  for (let at = 0; at < cells.length; at++) {
    for (const { row, column, records } of readCells(cells, at)) {
      const [{ type, data }] = records as [Record]
      if (type === BLANK) formats.push({ row, column, format: looks[data.getUint16(4, true)] ?? 0 })
      if (type === FORMULA && !hasResult(data)) uncalculated.add(row * 256 + column)
    }
  }
  return {
    hasObjects: own.some(
      ({ type, data }) => type === COMMENT || (type === OBJECT && data.getUint16(4, true) !== ARROW),
    ),
    formats,
    isCalculated: (row, column) => !uncalculated.has(row * 256 + column),
  }
}

const hasResult = (formula: DataView) =>
  formula.getUint8(RESULT) !== KINDS.none ||
  formula.getUint16(RESULT + 6, true) !== 0xffff ||
  !(formula.getUint16(MARKS, true) & NO_RESULT)

/** The formats of the workbook, in the order in which cells name them. */
function readFormats(records: Record[]): (string | number)[] {
  const codes = new Map<number, string>()
  for (const { data } of records.filter(({ type }) => type === FORMAT)) {
    const isWide = data.getUint8(4) & 1
    const length = Math.min(data.getUint16(2, true), (data.byteLength - 5) >> isWide)
    const signs = Array.from({ length }, (_, at) =>
      isWide ? data.getUint16(5 + at * 2, true) : data.getUint8(5 + at),
    )
    codes.set(data.getUint16(0, true), String.fromCharCode(...signs))
  }
  return records
    .filter(({ type }) => type === LOOK)
    .map(({ data }) => codes.get(data.getUint16(2, true)) ?? data.getUint16(2, true))
}

export const hasFormulas = (stream: Uint8Array) => readRecords(stream).some(({ type }) => type === FORMULA)

/**
 * Marks sheets of other files as .xlsx files do, as in [1]Prices. The package that reads the formulas would otherwise name
 * them like the sheets of this file.
 */
export const markLinks = (stream: Uint8Array): Uint8Array =>
  joinRecords(readRecords(stream).map((record) => (isLink(record) ? markSheets(record) : record)))

/** A shorter record stands for the workbook itself, or for functions that were added to the program. */
const isLink = ({ type, data }: Record) => type === LINKED_FILE && data.byteLength > 4

function markSheets({ data, ...record }: Record): Record {
  const old = new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  const widthAt = (at: number) => (data.getUint8(at) & 1) + 1
  let at = 5 + data.getUint16(2, true) * widthAt(4)
  const bytes = [...old.subarray(0, at)]
  while (at + 3 <= old.length) {
    const width = widthAt(at + 2)
    const end = at + 3 + data.getUint16(at, true) * width
    const mark = Array.from('[1]', (sign) => [sign.charCodeAt(0), 0].slice(0, width)).flat()
    bytes.push(data.getUint16(at, true) + mark.length / width, 0, width - 1, ...mark)
    bytes.push(...old.subarray(at + 3, end))
    at = end
  }
  return { ...record, data: new DataView(Uint8Array.from(bytes).buffer) }
}

/** Writes new results into the formulas of a workbook. `sheets` has the calculated cells of each sheet. */
export function writeXlsResults(stream: Uint8Array, sheets: CalculatedCell[][]): Uint8Array {
  const records = readRecords(stream)
  const places = records.filter(({ type }) => type === SHEET).map(({ data }) => data.getUint32(0, true))
  const written: Record[] = []
  for (let at = 0; at < records.length; ) {
    const end = findEnd(records, at)
    const calculated = sheets[places.indexOf(records[at]?.offset ?? -1)] ?? []
    const results = new Map(
      calculated.map(({ cell, value }) => [(cell.row - 1) * 256 + cell.column - 1, value]),
    )
    while (at < end) {
      const [cell] = records[at]?.type === FORMULA && results.size ? readCells(records, at) : []
      const place = cell ? cell.row * 256 + cell.column : -1
      if (cell && results.has(place)) written.push(...writeResult(cell.records, results.get(place)))
      else written.push(...(cell?.records ?? [records[at] as Record]))
      at += cell?.records.length ?? 1
    }
  }
  return joinRecords(written)
}

/** A result that is a text stands in a record of its own, behind the formula. */
function writeResult([formula, ...others]: Record[], value: Result | undefined): Record[] {
  if (!formula) return []
  const data = new DataView(
    formula.data.buffer.slice(
      formula.data.byteOffset,
      formula.data.byteOffset + formula.data.byteLength,
    ) as ArrayBuffer,
  )
  const result = typeof value === 'string' && value.length > LONGEST_RESULT ? undefined : value
  const isCalculated = result !== undefined
  data.setUint16(MARKS, (data.getUint16(MARKS, true) & ~NO_RESULT) | (isCalculated ? 0 : NO_RESULT), true)
  if (typeof result === 'number') data.setFloat64(RESULT, result, true)
  else {
    const error = typeof result === 'object' ? result.error : undefined
    const kind = error ? 'error' : result === undefined || result === '' ? 'none' : typeof result
    const code = error
      ? Number(Object.entries(ERRORS).find(([, name]) => name === error)?.[0] ?? 42)
      : Number(result === true)
    data.setBigUint64(RESULT, 0n, true)
    data.setUint8(RESULT, KINDS[kind as keyof typeof KINDS])
    data.setUint8(RESULT + 2, code)
    data.setUint16(RESULT + 6, 0xffff, true)
  }
  const kept = others.filter(({ type }) => type !== RESULT_TEXT && type !== CONTINUE)
  const text = typeof result === 'string' && result ? [writeText(result)] : []
  return [{ ...formula, data }, ...kept, ...text]
}

/** In letters: as many as fit into one record. */
const LONGEST_RESULT = 4000

function writeText(text: string): Record {
  const data = new DataView(new ArrayBuffer(3 + text.length * 2))
  data.setUint16(0, text.length, true)
  data.setUint8(2, 1)
  for (let at = 0; at < text.length; at++) data.setUint16(3 + at * 2, text.charCodeAt(at), true)
  return { type: RESULT_TEXT, data, offset: NEW }
}
