/** Formulas name columns of tables, as in `Sales[Amount]`. To calculate them, these are written as the places where they lie. */
import { toColumn, toLetters } from './cells.mjs'
import { outsideTexts, TABLE_REFERENCE } from './formula.mjs'

/**
 * `tables`: of each its `name`, the name of its `sheet`, its `ref`, how many rows of `heads` and `totals` it has, and the names of
 * its `columns`. The answer gets a formula and the row in which it stands.
 */
export function createTableReader(tables) {
  const known = new Map(tables.map((table) => [table.name.toLowerCase(), measureTable(table)]))
  return (formula, row) =>
    known.size
      ? outsideTexts(formula, (part) =>
          part.replace(TABLE_REFERENCE, (reference, name) => {
            const table = known.get(name.toLowerCase())
            return (table && findPlace(table, reference.slice(name.length), row)) ?? reference
          }),
        )
      : formula
}

function measureTable({ sheet, ref, heads, totals, columns }) {
  const [from, to] = ref.split(':')
  const rowOf = (place) => Number(/\d+/.exec(place)[0])
  const [top, bottom] = [rowOf(from), rowOf(to ?? from)]
  const parts = {
    '#all': [top, bottom],
    '#data': [top + heads, bottom - totals],
    ...(heads && { '#headers': [top, top] }),
    ...(totals && { '#totals': [bottom, bottom] }),
  }
  const left = toColumn(/[A-Z]+/i.exec(from)[0])
  return { sheet, left, columns: columns.map((name) => name.toLowerCase()), parts }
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
