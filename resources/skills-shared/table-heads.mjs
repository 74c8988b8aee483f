/**
 * A table in a workbook also keeps the names of its columns by itself. Where they differ from the cells above it, the file
 * counts as damaged.
 */
import { TABLE_REFERENCE } from './formula.mjs'
import { find, findAll, findDeep, get, textOf } from './xml.mjs'

/**
 * Works in two passes: every table gets its new column names before any formula is rewritten,
 * since a formula on one sheet may name a table on another.
 */
export function renameTableColumns(office) {
  const sheets = office.names().filter((name) => /^xl\/worksheets\/[^/]+\.xml$/.test(name))
  /** For each table, the new names of its columns by the old ones. */
  const renamed = new Map()
  for (const sheet of sheets) {
    for (const { target } of office.relations(sheet).filter(({ type }) => type === 'table')) {
      const table = office.tree(target)
      const names = new Map(renameColumns(office, sheet, table))
      // Keyed in lower case, as renameIn looks tables up regardless of case.
      if (names.size) renamed.set(get(table, 'displayName')?.toLowerCase(), names)
    }
  }
  if (!renamed.size) return
  const parts = [...sheets, ...office.names().filter((name) => /^xl\/tables\/[^/]+\.xml$/.test(name))]
  for (const part of parts) {
    for (const kind of ['f', 'calculatedColumnFormula', 'totalsRowFormula']) {
      for (const formula of findDeep(office.tree(part), kind)) {
        const text = textOf(formula)
        if (text.includes('[')) formula.children = [renameIn(text, renamed)]
      }
    }
  }
}

/**
 * Only innermost brackets match, so in `Sales[[#All],[Amount]]` just `[Amount]` can change. Each
 * bracket is replaced once, so two columns that swap names come out right.
 */
const renameIn = (formula, renamed) =>
  formula.replace(TABLE_REFERENCE, (reference, table) => {
    const names = renamed.get(table.toLowerCase())
    return reference.replace(/\[([^[\]]+)\]/g, (part, name) =>
      names?.has(name) ? `[${names.get(name)}]` : part,
    )
  })

function renameColumns(office, sheet, table) {
  if (get(table, 'headerRowCount') === '0') return []
  // For "B3:D9" the row is "3", kept as text to compare with the row's own attribute, and the
  // columns are 2 to 4.
  const [, row] = /(\d+):/.exec(get(table, 'ref')) ?? []
  const [from, to] = get(table, 'ref')
    .match(/[A-Z]+/g)
    .map(toNumber)
  const cells = findAll(
    findAll(find(office.tree(sheet), 'sheetData'), 'row').find((each) => get(each, 'r') === row),
    'c',
  )
  // Found by column number, not by position, because a row may leave out empty cells.
  const heads = new Map(
    cells.map((cell) => [toNumber(/[A-Z]+/.exec(get(cell, 'r'))[0]), readHead(office, cell)]),
  )
  // Holds names in lower case: with the heads "Total" and "total", the second column keeps its old
  // name.
  const taken = new Set()
  return findAll(find(table, 'tableColumns'), 'tableColumn').flatMap((column, index) => {
    const old = get(column, 'name')
    const text = from + index <= to ? heads.get(from + index) : undefined
    // A line break is written as an escape in the attribute; an empty head leaves the old name.
    const name = text?.replace(/\r?\n/g, '_x000a_') || old
    const isFree = !taken.has(name.toLowerCase())
    taken.add(name.toLowerCase())
    if (name === old || !isFree) return []
    column.attributes.name = name
    return [[old, name]]
  })
}

function readHead(office, cell) {
  const value = textOf(find(cell, 'v'))
  // For a shared text the cell holds only its index in the list.
  if (get(cell, 't') === 's')
    return readText(findAll(office.tree('xl/sharedStrings.xml'), 'si')[Number(value)])
  return get(cell, 't') === 'inlineStr' ? readText(find(cell, 'is')) : value
}

const readText = (element) =>
  textOf(find(element, 't')) +
  findAll(element, 'r')
    .map((run) => textOf(find(run, 't')))
    .join('')

/**
 * Counts from A = 1, so "AB" gives 1 * 26 + 2 = 28.
 */
const toNumber = (letters) => [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)
