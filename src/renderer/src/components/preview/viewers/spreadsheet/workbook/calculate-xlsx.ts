/*
 * Recalculates a workbook's formulas and writes what they come to back into the XML of its sheets.
 * Every sheet is first read into cells with values and formulas, because one calculation runs over
 * all of them together, with the tables and defined names at hand. The new values then go into the
 * archive and, by sheet index, to the caller. Edits must stand in the archive beforehand: values
 * are read from there, and the list of changes only tells which cells were touched and whether
 * rows went.
 */
import { createTableReader } from '../../../../../../../../resources/skills-shared/table-places.mjs'
import type { Archive } from './archive.ts'
import { createStringReader, readText, type WorkbookParts } from './read-xlsx.ts'
import { createRemoval } from './references.ts'
import {
  asResult,
  type CalculatedCell,
  calculateCells,
  type ModelCell,
  type OnStep,
  type Result,
  type Results,
  showResults,
} from './results.ts'
import { type CellPart, cellsOf, createFormulaReader, valueIn } from './sheet-cells.ts'
import type { ChangedSheet } from './workbook-request.ts'
import {
  attribute,
  decodeCellText,
  decodeXml,
  encodeCellText,
  prefixOf,
  tagsOf,
  withoutAttribute,
} from './xml.ts'

/** Puts the new results into the workbook, in which the changes stand already. */
export async function renewResults(
  archive: Archive,
  parts: WorkbookParts,
  changes: ChangedSheet[],
  onStep?: OnStep,
): Promise<Results> {
  const readString = await createStringReader(archive, parts)
  const writePlaces = createTableReader(await listTables(archive, parts))
  const sheets = []
  for (const [index, { name, path }] of parts.sheets.entries()) {
    onStep?.()
    const xml = await archive.read(path)
    const isUncalculated = parts.isUncalculated(xml)
    const isChanged = createChangeTest(changes.find((change) => change.index === index))
    const readFormula = createFormulaReader()
    const cells: ModelCell[] = []
    for (const part of cellsOf(xml)) {
      const formula = readFormula(part)
      // In a sheet that counts as uncalculated, a stored formula result is not used: null marks
      // the formula as unknown further down.
      const value = formula && isUncalculated ? null : readValue(part, readString)
      // A cell that the user has emptied has neither value nor formula, but must still get through
      // as changed.
      if (value === null && !formula && !isChanged(part)) continue
      cells.push({
        row: part.row + 1,
        column: part.column + 1,
        value,
        isChanged: isChanged(part),
        ...(formula && {
          ownFormula: formula.text,
          formula: writePlaces(formula.isOfMany ? `{${formula.text}}` : formula.text, part.row + 1),
          isUnknown: value === null,
        }),
      })
    }
    // Sheets without cells are added too, since the results are matched to `parts.sheets` by
    // position.
    sheets.push({ name, cells })
  }
  const areCellsGone = changes.some(({ deletedRows }) => deletedRows.length > 0)
  const names = await readNames(archive, parts, writePlaces)
  const calculated = calculateCells(sheets, names, { areCellsGone, starts1904: parts.isFrom1904, onStep })
  const results = new Map()
  for (const [index, cells] of calculated.entries()) {
    const path = parts.sheets[index]?.path
    // A sheet without calculated cells is not written and gets no entry in the results.
    if (!cells.length || !path) continue
    onStep?.()
    archive.write(path, writeResults(await archive.read(path), cells))
    results.set(index, showResults(cells))
  }
  return results
}

/** Below deleted rows, cells have moved up since they were changed. */
function createChangeTest(change: ChangedSheet | undefined) {
  if (!change) return () => false
  const { moveRow } = createRemoval(change.deletedRows)
  // `values` has the rows from before the deletion, the XML those after it: with row 2 gone, an
  // edit kept under 5 is found under 4.
  const rows = new Map([...change.values].map(([row, cells]) => [moveRow(row), cells]))
  return ({ row, column }: CellPart) => rows.get(row)?.has(column) ?? false
}

/**
 * Gives null where no value is stored.
 */
function readValue({ tag, content }: CellPart, readString: (index: number) => string): Result | null {
  const type = /\st="(\w+)"/.exec(tag)?.[1]
  if (type === 'inlineStr') return readText(content)
  const value = valueIn(content)
  // An empty value element in a "str" cell is an empty text, while a missing one is no value at
  // all.
  if (!value) return type === 'str' && value !== undefined ? '' : null
  if (type === 's') return readString(Number(value))
  if (type === 'b') return value === '1'
  if (type === 'e') return asResult(decodeXml(value))
  return type === 'str' || type === 'd' ? decodeCellText(value) : Number(value)
}

async function listTables(archive: Archive, { sheets }: WorkbookParts) {
  const tables = []
  for (const { name: sheet, path } of sheets) {
    for (const relation of await archive.relations(path)) {
      if (relation.type !== 'table') continue
      const xml = await archive.read(relation.path)
      const [table = ''] = tagsOf(xml, 'table')
      const [name, ref] = [attribute(table, 'displayName'), attribute(table, 'ref')]
      const columns = tagsOf(xml, 'tableColumn').map((column) => attribute(column, 'name') ?? '')
      // A table that does not give these counts has one header row and no totals row.
      const heads = Number(attribute(table, 'headerRowCount') ?? 1)
      const totals = Number(attribute(table, 'totalsRowCount') ?? 0)
      if (name && ref) tables.push({ name, sheet, ref, heads, totals, columns })
    }
  }
  return tables
}

/**
 * The names that the workbook defines, with what they stand for. Those of one sheet have its name before them, as in
 * "prices!vat".
 */
async function readNames(
  archive: Archive,
  { path }: WorkbookParts,
  writePlaces: (formula: string) => string,
) {
  const xml = await archive.read(path)
  const sheets = tagsOf(xml, 'sheet').map((tag) => attribute(tag, 'name') ?? '')
  const names = xml.matchAll(/<(?:\w+:)?definedName(?=\s)([^>]*)>([^<]*)</g)
  return new Map(
    Array.from(names, ([, tag = '', formula = '']) => {
      // Without `localSheetId` the index is NaN, which finds no sheet, so the name belongs to the
      // whole workbook. With sheets Costs and Prices, an index of 1 turns VAT into "prices!vat".
      const own = sheets[Number(attribute(tag, 'localSheetId') ?? Number.NaN)]
      const name = `${own === undefined ? '' : `${own}!`}${attribute(tag, 'name')}`.toLowerCase()
      return [name, writePlaces(decodeXml(formula))]
    }),
  )
}

function writeResults(xml: string, calculated: CalculatedCell[]): string {
  const prefix = prefixOf(xml, 'worksheet')
  const results = new Map(calculated.map(({ cell, value }) => [`${cell.row} ${cell.column}`, value]))
  const pieces: string[] = []
  let from = 0
  for (const { row, column, tag, content, start, end } of cellsOf(xml)) {
    const key = `${row + 1} ${column + 1}`
    // Asks `has`, because undefined is a result as well: such a cell loses its old value and gets
    // none.
    if (!results.has(key)) continue
    const value = results.get(key)
    // Only the old value goes; the formula beside it stays.
    const kept = content.replace(/<(?:\w+:)?v(?=[\s/>])[^>]*?(?:\/>|>[^<]*<\/(?:\w+:)?v>)/, '')
    const written = value === undefined ? '' : `<${prefix}v>${writeValue(value)}</${prefix}v>`
    const type = value === undefined ? '' : typeOf(value)
    // What lies between the calculated cells is copied unchanged. The old `t` is dropped because
    // the kind of result may differ, as when a text becomes a number.
    pieces.push(
      xml.slice(from, start),
      `<${prefix}c${withoutAttribute(tag, 't')}${type}>${kept}${written}</${prefix}c>`,
    )
    from = end
  }
  return pieces.join('') + xml.slice(from)
}

function typeOf(value: Result): string {
  if (typeof value === 'number') return ''
  // "str" puts a text into the cell itself, so the shared strings need no new entry.
  return ` t="${typeof value === 'string' ? 'str' : typeof value === 'boolean' ? 'b' : 'e'}"`
}

function writeValue(value: Result): string {
  if (typeof value === 'object') return value.error
  // Booleans become 1 or 0, as `readValue` expects them.
  return typeof value === 'string' ? encodeCellText(value) : String(Number(value))
}
