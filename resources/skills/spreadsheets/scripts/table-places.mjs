/** Formulas name columns of tables, as in `Sales[Amount]`. To calculate them, these are written as the places where they lie. */
import { outsideTexts } from './formula.mjs'
import { toColumn, toLetters } from './shared/cells.mjs'
import { TABLE_REFERENCE } from './shared/table-heads.mjs'
import { find, findAll, get } from './shared/xml.mjs'

/** `sheets`: with the `name` and the `part` of each. The answer gets a formula and the row in which it stands. */
export function createTableReader(office, sheets) {
  const tables = new Map(
    sheets.flatMap((sheet) =>
      office
        .relations(sheet.part)
        .filter(({ type, target }) => type === 'table' && office.has(target))
        .map(({ target }) => readTable(office.tree(target), sheet.name)),
    ),
  )
  return (formula, row) =>
    tables.size
      ? outsideTexts(formula, (part) =>
          part.replace(TABLE_REFERENCE, (reference, name) => {
            const table = tables.get(name.toLowerCase())
            return (table && findPlace(table, reference.slice(name.length), row)) ?? reference
          }),
        )
      : formula
}

function readTable(table, sheet) {
  const [from, to] = get(table, 'ref').split(':')
  const rowOf = (place) => Number(/\d+/.exec(place)[0])
  const [top, bottom] = [rowOf(from), rowOf(to ?? from)]
  const heads = Number(get(table, 'headerRowCount') ?? 1)
  const totals = Number(get(table, 'totalsRowCount') ?? 0)
  const columns = findAll(find(table, 'tableColumns'), 'tableColumn').map((column) =>
    get(column, 'name').toLowerCase(),
  )
  const parts = {
    '#all': [top, bottom],
    '#data': [top + heads, bottom - totals],
    ...(heads && { '#headers': [top, top] }),
    ...(totals && { '#totals': [bottom, bottom] }),
  }
  const left = toColumn(/[A-Z]+/i.exec(from)[0])
  return [get(table, 'displayName').toLowerCase(), { sheet, left, columns, parts }]
}

/** `[Amount]`, `[#All]`, `[[#This Row],[Amount]]`, `[[Amount]:[Total]]`. Undefined for what the table does not have. */
function findPlace({ sheet, left, columns, parts }, brackets, row) {
  const items = [...brackets.matchAll(/\[((?:'.|[^'[\]])*)\]/g)].map(([, item]) => item.trim().toLowerCase())
  const wanted = items.filter((item) => item.startsWith('#'))
  const rows = (wanted.length ? wanted : ['#data']).map((item) =>
    item === '#this row' ? [row, row] : parts[item],
  )
  const named = items.filter((item) => item && !item.startsWith('#'))
  const found = named.length
    ? named.map((item) => columns.indexOf(item.replace(/'(.)/g, '$1')))
    : [0, columns.length - 1]
  if (found.includes(-1) || rows.includes(undefined)) return undefined
  const [first, last] = [Math.min(...rows.flat()), Math.max(...rows.flat())]
  const letters = [Math.min(...found), Math.max(...found)].map((index) => toLetters(left + index))
  return `'${sheet.replaceAll("'", "''")}'!$${letters[0]}$${first}:$${letters[1]}$${last}`
}
