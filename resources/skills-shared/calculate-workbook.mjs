/** Calculates what depends on changed cells of a workbook, and writes it into the file. */
import { calculate, readError } from './calculate.mjs'
import { parseCell, toLetters } from './cells.mjs'
import { moveFormula } from './references.mjs'
import { createTableReader } from './table-places.mjs'
import { createUncalculatedTest } from './uncalculated.mjs'
import { readCell } from './workbook.mjs'
import { find, findAll, get, isNamed, textOf } from './xml.mjs'

/**
 * `sheets` have a `name`, a `part` and the `root` of its tree, `strings` are the texts that cells share, and `isChanged`
 * gets a cell and its place. Answers each cell that was calculated, with its `place`, the result that was `stored`, and its
 * `value` unless only a spreadsheet program knows it.
 */
export function calculateWorkbook(office, sheets, strings, isChanged) {
  const writePlaces = createTableReader(sheets.flatMap((sheet) => listTables(office, sheet)))
  // The file is asked as it was: `sheets` may have changed since.
  const readFile = (part) => office.read(part).toString('utf8')
  const isUncalculated = createUncalculatedTest(readFile(office.main))
  const elements = new Map()
  const model = new Map(
    sheets.map(({ name, part, root }) => {
      const rows = new Map()
      const given = { strings, isDate: () => false, isUncalculated: isUncalculated(readFile(part)) }
      const readFormula = createFormulaReader()
      let number = 0
      for (const row of findAll(find(root, 'sheetData'), 'row')) {
        number = Number(get(row, 'r') ?? number + 1)
        const cells = new Map()
        let column = 0
        for (const cell of findAll(row, 'c')) {
          column = parseCell(get(cell, 'r'))?.column ?? column + 1
          const place = `${name}!${toLetters(column)}${number}`
          const found = readCell(cell, given)
          if (!found && !isChanged(cell, place)) continue
          const { value = null, formula, isError, isUnknown } = found ?? {}
          const text = formula && readFormula(formula, number, column)
          const entry = {
            row: number,
            column,
            value: isError ? readError(value) : value,
            formula: text && writePlaces(text, number),
            isChanged: isChanged(cell, place),
            isUnknown,
          }
          elements.set(entry, { cell, place, stored: entry.value })
          cells.set(column, entry)
        }
        rows.set(number, cells)
      }
      return [name, rows]
    }),
  )
  const book = office.tree(office.main)
  const starts1904 = ['1', 'true'].includes(get(find(book, 'workbookPr'), 'date1904'))
  return calculate(model, readNames(book, writePlaces), { starts1904 }).map((result) => {
    const found = elements.get(result.cell)
    writeResult(found.cell, result.value)
    return 'value' in result ? { ...found, value: result.value } : found
  })
}

/** A formula that was filled down may be stored in its first cell only, to which the other cells refer by an id. */
function createFormulaReader() {
  const shared = new Map()
  return (formula, row, column) => {
    const [text, type, id] = [textOf(formula), get(formula, 't'), get(formula, 'si')]
    if (type === 'array') return `{${text}}`
    if (type !== 'shared') return text
    if (text) shared.set(id, { text, row, column })
    const first = shared.get(id)
    return first && moveFormula(first.text, row - first.row, column - first.column)
  }
}

const listTables = (office, { name: sheet, part }) =>
  office
    .relations(part)
    .filter(({ type, target }) => type === 'table' && office.has(target))
    .map(({ target }) => {
      const table = office.tree(target)
      const columns = findAll(find(table, 'tableColumns'), 'tableColumn').map((each) => get(each, 'name'))
      const [heads, totals] = [get(table, 'headerRowCount') ?? 1, get(table, 'totalsRowCount') ?? 0].map(
        Number,
      )
      return { name: get(table, 'displayName'), sheet, ref: get(table, 'ref'), heads, totals, columns }
    })

function readNames(book, writePlaces) {
  const order = findAll(find(book, 'sheets'), 'sheet').map((sheet) => get(sheet, 'name'))
  return new Map(
    findAll(find(book, 'definedNames'), 'definedName').map((each) => {
      const own = order[get(each, 'localSheetId')]
      const name = `${own === undefined ? '' : `${own}!`}${get(each, 'name')}`.toLowerCase()
      return [name, writePlaces(textOf(each))]
    }),
  )
}

function writeResult(cell, value) {
  cell.children = cell.children.filter((child) => !isNamed(child, 'v'))
  delete cell.attributes.t
  if (value === undefined) return
  if (typeof value === 'string') cell.attributes.t = 'str'
  if (typeof value === 'boolean') cell.attributes.t = 'b'
  if (value?.error) cell.attributes.t = 'e'
  const text = typeof value === 'boolean' ? (value ? '1' : '0') : String(value?.error ?? value)
  // The new element `v` gets the prefix that the sheet's elements have, if any.
  cell.children.push({ name: `${cell.name.slice(0, -1)}v`, attributes: {}, children: [text] })
}
