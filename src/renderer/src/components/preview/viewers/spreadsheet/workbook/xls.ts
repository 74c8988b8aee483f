/** Workbooks of the older format, and whatever else programs save with the ending .xls: tables of HTML, plain text. */
import { CFB, read, set_cptable, type WorkBook } from '@e965/xlsx'
import * as codePages from '@e965/xlsx/dist/cpexcel.full.mjs'
import { decodeText } from '#shared/decode-text.ts'
import { createPacker, type PackedSheet } from './packed-sheet.ts'
import {
  calculateCells,
  type ModelCell,
  type OnStep,
  type Result,
  showFormula,
  showResults,
} from './results.ts'
import type { ChangedSheet, OpenedWorkbook, SavedWorkbook } from './workbook-request.ts'
import { ERRORS, hasFormulas, markLinks, readFacts, writeXlsResults } from './xls-facts.ts'
import { canWrite, writeXlsCells } from './xls-records.ts'

// The package needs these tables to read texts from before Unicode, such as Chinese ones of 1995.
set_cptable(codePages)

export function readXls(bytes: ArrayBuffer): OpenedWorkbook {
  const book = readBook(bytes, 0)
  const stream = findStream(bytes)?.content
  const canBeWritten = stream !== undefined && canWrite(stream.subarray(0, 1024))
  return {
    sheetNames: book.SheetNames,
    editing: canBeWritten ? 'cells' : 'none',
    isSigned: false,
    firstSheet: packSheet(book, 0, stream),
  }
}

export const readXlsSheet = (bytes: ArrayBuffer, index: number) =>
  packSheet(readBook(bytes, index), index, findStream(bytes)?.content)

const READING = { type: 'array', dense: true, cellText: false, cellNF: true, cellHTML: false } as const

/** Reads the whole workbook, but the cells of one sheet only. */
function readBook(bytes: ArrayBuffer, index: number): WorkBook {
  // Web systems also give the ending .xls to HTML tables, in the encoding of their country. The package gets these as
  // decoded text.
  const text = decodeText(bytes)?.text
  return read(text ?? bytes, {
    ...READING,
    type: text === undefined ? 'array' : 'string',
    sheets: index,
  })
}

/** Built-in formats that depend on the country, by the codes that the package gives in place of their numbers. */
const LOCAL_FORMATS = new Map([
  ['m/d/yy', 14],
  ['m/d/yy h:mm', 22],
])

function packSheet(
  { SheetNames, Sheets, Workbook }: WorkBook,
  index: number,
  stream: Uint8Array | undefined,
): PackedSheet {
  const packer = createPacker()
  const facts = stream && readFacts(stream, index)
  // The lists of rows and cells are sparse: `forEach` passes over what is missing before a cell far away.
  const data = Sheets[SheetNames[index] ?? '']?.['!data']
  data?.forEach((row, rowIndex) => {
    row?.forEach((cell, column) => {
      if (cell?.v === undefined) return
      const { t, v, f, z = 0 } = cell
      if (f && facts && !facts.isCalculated(rowIndex, column)) {
        const text = packer.addText(showFormula(readFormula(f)))
        packer.addCell(rowIndex, column, text, { format: 0, isText: true, keepsText: false })
        return
      }
      const text = t === 'e' ? errorOf(v) : t === 'b' ? String(v).toUpperCase() : String(v)
      const kind = {
        format: LOCAL_FORMATS.get(String(z)) ?? z,
        isText: t !== 'n',
        keepsText: t === 's' && !f,
      }
      packer.addCell(rowIndex, column, packer.addText(text), kind)
    })
  })
  for (const { row, column, format } of facts?.formats ?? []) {
    if (data?.[row]?.[column]?.v !== undefined) continue
    packer.addCell(row, column, undefined, { format, isText: false, keepsText: false })
  }
  return packer.pack({
    isFrom1904: Workbook?.WBProps?.date1904 ?? false,
    hasMore: facts?.hasObjects ?? false,
  })
}

export function saveXls(bytes: ArrayBuffer, sheets: ChangedSheet[], onStep?: OnStep): SavedWorkbook {
  const found = findStream(bytes)
  if (!found) throw new Error('This file can only be read.')
  const pack = (content: Uint8Array, type: 'base64' | 'array') => {
    Object.assign(found, { content, size: content.length })
    return CFB.write(found.container, { type })
  }
  const changed = writeXlsCells(found.content, sheets)
  if (!hasFormulas(changed)) return { data: pack(changed, 'base64') as string, results: new Map() }
  const calculated = calculateBook(read(pack(markLinks(changed), 'array'), READING), sheets, onStep)
  const results = new Map(calculated.map((cells, index) => [index, showResults(cells)]))
  return { data: pack(writeXlsResults(changed, calculated), 'base64') as string, results }
}

function calculateBook({ SheetNames, Sheets, Workbook }: WorkBook, changes: ChangedSheet[], onStep?: OnStep) {
  const sheets = SheetNames.map((name, index) => {
    const changed = changes.find((change) => change.index === index)?.values
    const cells: ModelCell[] = []
    /** Formulas that fill several cells together, by these cells. Only the first of them has the formula. */
    const filling = new Map<string, string>()
    const data = Sheets[name]?.['!data']
    data?.forEach((line, row) => {
      line?.forEach((cell, column) => {
        if (!cell) return
        const { t, v, F } = cell
        const own = cell.f && readFormula(cell.f)
        if (F && own) filling.set(F, `{${own}}`)
        const f = F ? filling.get(F) : own
        const value = t === 'e' ? { error: errorOf(v) } : t === 'z' ? null : (v as Result)
        const isChanged = changed?.get(row)?.has(column) ?? false
        cells.push({ row: row + 1, column: column + 1, value, formula: f, ownFormula: f, isChanged })
      })
    })
    // The package leaves out empty cells, also those that were emptied just now.
    changed?.forEach((line, row) => {
      for (const column of line.keys())
        if (!data?.[row]?.[column])
          cells.push({ row: row + 1, column: column + 1, value: null, isChanged: true })
    })
    return { name, cells }
  })
  const names = Workbook?.Names?.map(({ Name, Ref, Sheet }): [string, string] => [
    `${Sheet === undefined ? '' : `${SheetNames[Sheet]}!`}${Name}`.toLowerCase(),
    // `Ref` is a number where the name stands for one.
    String(Ref),
  ])
  const known = names?.filter(([, meaning]) => !meaning.includes(UNREADABLE))
  return calculateCells(sheets, new Map(known), {
    areCellsGone: false,
    starts1904: Workbook?.WBProps?.date1904 ?? false,
    onStep,
  })
}

/** What the package says for a part of a formula that it does not know. */
const UNREADABLE = '#N/A'

/** A formula with an unknown part is written as "…", since nobody knows on which cells it depends. */
const readFormula = (formula: string) => (formula.includes(UNREADABLE) ? '…' : formula)

const errorOf = (code: unknown) => ERRORS[Number(code)] ?? '#N/A'

/** Finds the records of a workbook, which lie in a stream of a container; undefined for any other file. */
function findStream(bytes: ArrayBuffer) {
  const data = new Uint8Array(bytes)
  if (data[0] !== 0xd0 || data[1] !== 0xcf) return undefined
  const container = CFB.read(data, { type: 'buffer' })
  const entry = CFB.find(container, 'Workbook')
  return entry && Object.assign(entry, { container, content: Uint8Array.from(entry.content) })
}
