/** Where a table ends and its totals begin. */
import { readSum } from './insert-rows.mjs'
import { parseCell } from './shared/cells.mjs'
import { changeReferences, moveFormula } from './shared/references.mjs'
import { find, findAll, get, textOf } from './shared/xml.mjs'

/** Some programs mark a number as such, others leave the type out. */
export const holdsNumber = (cell) => Boolean(find(cell, 'v')) && (get(cell, 't') ?? 'n') === 'n'

/** In forms the rows that are still free have their formulas already, whose results are empty or 0. */
export const showsSomething = (cell) => {
  const result = textOf(find(cell, 'v'))
  const isFree = find(cell, 'f') && (result === '0' || (result === '' && get(cell, 't') === 'str'))
  return cell.children.length > 0 && !isFree
}

/**
 * The index of the first of the sums below a table, or 0. Below it may stand what is calculated from it, averages of the
 * same rows, and remarks, but not another table. `totals`: rows that are known to be sums.
 */
export function findTotal(rows, totals) {
  const countCells = (row) => findAll(row, 'c').filter(showsSomething).length
  /** The columns in which a row has numbers that were typed in. */
  const figuresOf = (row) =>
    findAll(row, 'c')
      .filter((cell) => holdsNumber(cell) && !find(cell, 'f'))
      .map((cell) => parseCell(get(cell, 'r')).column)
  const numberOf = (row) => Number(get(row, 'r'))
  const isTotal = (row, above) => {
    const last = lastCounted(row, above)
    return totals.includes(numberOf(row)) || (last >= numberOf(above) && last < numberOf(row))
  }
  const found = rows.findIndex((total, index) => {
    const above = rows[index - 1]
    const isBelow = (row) =>
      countCells(row) <= countCells(above) / 2 ||
      lastCounted(row) === lastCounted(total) ||
      // Below the total may stand rows that calculate with it, such as the tax, whose rate may stand beside it.
      (usesRows(row, numberOf(total)) && figuresOf(above).some((column) => !figuresOf(row).includes(column)))
    return index > 0 && isTotal(total, above) && rows.slice(index + 1).every(isBelow)
  })
  return Math.max(0, found)
}

/**
 * The last of the rows that `row` adds up, counts or compares. A formula that was filled down from the row `above` is no
 * total.
 */
function lastCounted(row, above) {
  for (const cell of findAll(row, 'c')) {
    const formula = textOf(find(cell, 'f'))
    const last = findLast(formula, Number(get(row, 'r')))
    if (last && !isFilledDown(formula, get(cell, 'r'), above)) return last
  }
  return undefined
}

function findLast(formula, row) {
  const [, end] =
    /^(?:SUM|SUBTOTAL|AVERAGE|COUNTA?|MIN|MAX|AGGREGATE)\(.*?:\$?[A-Z]+\$?(\d+)\)$/i.exec(formula) ?? []
  if (end) return Number(end)
  // A sum of only two cells is no total of a table, but mostly that of a net amount and its tax.
  const cells = readSum(formula)
  if (cells?.length > 2) return cells.at(-1).row
  // Some sums end with the row above them by ROW()-1, wherever they stand.
  return /^SUM\(.*ROW\(\)-1\)+$/i.test(formula) ? row - 1 : undefined
}

/** Whether the row `above` has the same formula for itself, such as the average of the last three days. */
function isFilledDown(formula, place, above) {
  const letters = (text) => text.replace(/\d+/, '')
  const model = findAll(above, 'c').find((cell) => letters(get(cell, 'r')) === letters(place))
  return moveFormula(textOf(find(model, 'f')), 1, 0) === formula
}

/** Whether `row` calculates with rows above it, from the row `first` on. */
function usesRows(row, first) {
  let uses = false
  for (const cell of findAll(row, 'c')) {
    changeReferences(textOf(find(cell, 'f')), (area, sheet) => {
      const top = Number(/\d+/.exec(area))
      uses ||= !sheet && top >= first && top < Number(get(row, 'r'))
      return area
    })
  }
  return uses
}
