/**
 * Calculates a workbook, so that its results are there before anybody has opened it: readers, previews and the agent
 * itself see them. Formulas that cannot be calculated here keep no result that may be wrong by now.
 */

import { toDay } from './cells.mjs'
import { listPlaces, Malformed, parseFormula, Unknown } from './formula.mjs'
import {
  CellError,
  cellsOf,
  compare,
  FUNCTIONS,
  rangePlaces,
  standIn,
  toBoolean,
  toNumber,
  toText,
} from './functions.mjs'
import { moveFormula } from './references.mjs'

const ERRORS = /^#(?:N\/A|REF!|DIV\/0!|VALUE!|NAME\?|NUM!|NULL!)$/
/** How many formulas may need one another at once: a page's worker has no room for many more. */
const DEEPEST = 30
/** A longer text is an error in spreadsheet programs. `=A1&A1`, filled down, would fill the memory. */
const LONGEST_TEXT = 32_767
const MOST_RANGES = 30
/** Running totals of long columns look at the square of their rows, and would take hours. */
const MOST_LOOKS = 100_000_000
/** After so many formulas the caller hears that the work goes on. */
const STEP = 50
/** Functions that pick cells from a range: only an error in a cell that they take counts. */
const PICKING = new Set(
  'VLOOKUP HLOOKUP XLOOKUP MATCH INDEX SUMIF SUMIFS AVERAGEIF AVERAGEIFS MINIFS MAXIFS'.split(' '),
)
/** Functions with dates. They count days from 1900 here, but some workbooks count from 1904. */
const DATES = new Set('DATE DATEDIF YEAR MONTH DAY WEEKDAY EDATE EOMONTH'.split(' '))
/** Functions that find their cells themselves: their arguments don't say whether the result can change. */
const OPEN = new Set(['INDIRECT', 'OFFSET', 'TABLE'])
/** What a formula comes to while it is being calculated, or waits for others. */
const UNDER_WAY = { isUnknown: true, isChanged: true }

/** Goes back to the start, where the `formulas` on its way wait for what was too deep. */
class TooDeep extends Error {
  formulas = []
}

/**
 * `sheets`: by their names, maps from rows to maps from columns to `{ row, column, value, formula, isChanged, isUnknown }`.
 * `names`: what the names of the workbook stand for, such as "Prices!$B$2" for "vat"; those of one sheet as "prices!vat".
 * `areCellsGone`: rows were deleted, and formulas that named their cells have no result. `isSameDay`: the time counts as no
 * change. Answers what became of each formula that depends on a change or has no result yet: `{ cell, value }`, or without a
 * value where it is unknown.
 */
export function calculate(sheets, names, options = {}) {
  const { areCellsGone = false, starts1904 = false, isSameDay = false, onStep } = options
  const done = new Map()
  const byName = new Map([...sheets].map(([name, rows]) => [name.toLowerCase(), { rows, ...measure(rows) }]))
  const hasChanges = areCellsGone || [...sheets.values()].some(hasChange)
  let depth = 0
  let looks = 0
  let count = 0
  let isDayAsked = false
  /** Whether a formula has met one that is under way, and whether those without a result are calculated again. */
  let hasMet = false
  let isAgain = false

  /** Answers a cell's value, and whether it can differ from the one in the file. */
  function resultOf(cell, sheet) {
    if (!cell) return { value: null, isChanged: false }
    if (cell.formula === undefined) return { value: cell.value, isChanged: Boolean(cell.isChanged) }
    if (done.has(cell)) {
      hasMet ||= done.get(cell) === UNDER_WAY
      return done.get(cell)
    }
    // One formula may need the one above it, and so on for thousands of rows, which is more calls than the stack has room
    // for. A formula that needs itself finds the entry that is set below.
    if (depth === DEEPEST) throw new TooDeep()
    count += 1
    if (count % STEP === 0) onStep?.()
    done.set(cell, UNDER_WAY)
    const outer = reader
    const own = { cell, sheet, readsItself: false }
    reader = own
    depth += 1
    try {
      done.set(cell, findResult(cell, sheet))
    } catch (error) {
      if (error instanceof TooDeep) error.formulas.push(own)
      throw error
    } finally {
      depth -= 1
      reader = outer
    }
    return done.get(cell)
  }
  /** The formula that is being calculated, with the `range` that it reads, and whether it has lists or has read itself. */
  let reader

  function findResult(cell, sheet) {
    const tree = readFormula(cell.formula, cell.row)
    const kept = { value: cell.value, isChanged: false }
    // A formula without a stored result is calculated too, as many programs store none: sums would count it as 0.
    const isKept = () => !cell.isChanged && !cell.isUnknown && !usesChange(tree, sheet, cell)
    if (!isAgain && isKept()) return kept
    const found = tryValue(tree, sheet)
    // The second time this is asked last: the part that a switch leaves out may name formulas that need this one.
    if (isAgain && found.isUnknown && isKept()) return kept
    if (!reader.readsItself) return { ...found, isChanged: true }
    // A formula that reads itself keeps what it holds if that leads to the same again, such as the time at which a row was
    // filled in: IF(A2<>"",IF(B2<>"",B2,NOW()),"") in B2.
    return found.value === cell.value && !cell.isChanged ? kept : { isUnknown: true, isChanged: true }
  }

  /** Whether a formula on `sheet` names this cell alone. */
  const isPlaceOf = (cell, { left, top, right, bottom, ...range }, sheet) => {
    const { rows } = byName.get((range.sheet ?? sheet).toLowerCase()) ?? {}
    return left === right && top === bottom && rows?.get(top)?.get(left) === cell
  }

  /** `self`: the cell with the formula, which is no change for itself. */
  const usesChange = (tree, sheet, self = null) => {
    if (tree.type === 'name') return nameUsesChange(tree.name, sheet)
    if (OPEN.has(tree.name)) return hasChanges
    if (tree.name === 'TODAY' || tree.name === 'NOW') {
      isDayAsked = hasChanges && !isSameDay
      return isDayAsked
    }
    if (tree.type !== 'range') return parts(tree).some((node) => usesChange(node, sheet, self))
    if (isPlaceOf(self, tree, sheet)) return false
    const { left, top, right, bottom } = tree
    const key = [left, top, right, bottom, (tree.sheet ?? sheet).toLowerCase()].join()
    if (!changed.has(key)) changed.set(key, hasChanged(tree, sheet))
    return changed.get(key)
  }
  const changed = new Map()
  const hasChanged = (range, sheet) => {
    const several = sheetsOf(range)
    if (several) return several.some((name) => hasChanged({ ...range, sheet: name }, sheet))
    if (!byName.has((range.sheet ?? sheet).toLowerCase())) return false
    reader.range = limit(range, sheet)
    for (const cell of openCells(reader.range)) {
      looks += 1
      if (looks > MOST_LOOKS || resultOf(cell, reader.range.name).isChanged) return true
    }
    return false
  }

  function* openCells({ name, rows, left, right, top, bottom }) {
    for (let column = left; column <= right; column += 1) {
      const open = openRows(name).get(column) ?? []
      for (let place = findFirst(open, top); open[place] <= bottom; place += 1)
        yield rows.get(open[place]).get(column)
    }
  }

  /** The rows of a sheet's formulas and changed cells, by column: only these can differ from the file. */
  const openRows = (name) => {
    if (opens.has(name)) return opens.get(name)
    const columns = new Map()
    const { rows } = byName.get(name)
    for (const row of [...rows.keys()].toSorted((one, other) => one - other)) {
      for (const [column, { formula, isChanged }] of rows.get(row)) {
        if (formula === undefined && !isChanged) continue
        if (!columns.has(column)) columns.set(column, [])
        columns.get(column).push(row)
      }
    }
    opens.set(name, columns)
    return columns
  }
  const opens = new Map()

  const nameUsesChange = (name, sheet) => {
    // A variable of LET or LAMBDA, which stands for another part of the same formula.
    if (/^_xlpm\./i.test(name)) return false
    const meaning = findMeaning(name, sheet)
    // What the name stands for is unknown or differs from cell to cell, or some of its cells may have been deleted.
    if (meaning === undefined || areCellsGone) return hasChanges
    const key = `${sheet} ${name}`.toLowerCase()
    if (!changed.has(key)) {
      // Set before the formula is read, which may contain this name again and would be read without end.
      changed.set(key, false)
      try {
        changed.set(key, usesChange(readFormula(meaning), sheet))
      } catch (error) {
        changed.delete(key)
        throw error
      }
    }
    return changed.get(key)
  }

  function tryValue(tree, sheet) {
    try {
      const value = single(checked(evaluate(tree, sheet)))
      if (typeof value === 'number' && !Number.isFinite(value)) return { value: { error: '#NUM!' } }
      if (typeof value === 'string' && value.length > LONGEST_TEXT) return { value: { error: '#VALUE!' } }
      return { value: value ?? 0 }
    } catch (error) {
      if (error instanceof CellError) return { value: { error: error.message } }
      if (!isUnreadable(error)) throw error
      return { isUnknown: true }
    }
  }

  /** Cuts whole columns and rows to what the sheet holds: a column has a million rows. */
  function limit({ sheet, left, right, top, bottom }, own) {
    const name = (sheet ?? own).toLowerCase()
    const found = byName.get(name)
    if (!found) throw new Unknown(sheet)
    const isWhole = bottom === 1_048_576 || right === 16_384
    return {
      name,
      rows: found.rows,
      left,
      top,
      right: isWhole ? Math.min(right, Math.max(left, found.right)) : right,
      bottom: isWhole ? Math.min(bottom, Math.max(top, found.bottom)) : bottom,
    }
  }

  /** A range of "January:March" lies in each sheet from the first to the last of them. */
  function sheetsOf({ sheet }) {
    const [first, last] = sheet?.includes(':') ? sheet.toLowerCase().split(':') : []
    if (last === undefined) return undefined
    const all = [...byName.keys()]
    const places = [all.indexOf(first), all.indexOf(last)]
    return places.includes(-1) ? [] : all.slice(Math.min(...places), Math.max(...places) + 1)
  }

  /**
   * Keeps the rows that were read, since running totals read the same ones again and again. `isSubtotal`: for a SUBTOTAL,
   * which leaves out the other SUBTOTALs in its range.
   */
  function readLines(name, left, right, isSubtotal) {
    const key = [left, right, name, isSubtotal].join()
    if (!lines.has(key)) lines.set(key, new Map())
    const known = lines.get(key)
    const { rows } = byName.get(name)
    return (row) => {
      const read = known.get(row)
      if (read) return read
      const cells = rows.get(row)
      const line = []
      for (let column = left; column <= right; column += 1) {
        const cell = cells?.get(column)
        const isLeftOut = isSubtotal && /\bSUBTOTAL\(/i.test(cell?.formula)
        const found = resultOf(isLeftOut ? undefined : cell, name)
        if (found.isUnknown) throw new Unknown('')
        line.push(found.value)
      }
      known.set(row, line)
      return line
    }
  }
  const lines = new Map()

  /** Ranges that were read, since thousands of lookups in a column read the same one each time. */
  const ranges = new Map()

  function readRange(range, own, isSubtotal = false) {
    const several = sheetsOf(range)
    if (several?.length === 0) throw new Unknown(range.sheet)
    if (several) return several.flatMap((sheet) => readRange({ ...range, sheet }, own, isSubtotal))
    reader.range = limit(range, own)
    const { name, left, right, top, bottom } = reader.range
    const key = [left, top, range.right, range.bottom, name, isSubtotal].join()
    const known = ranges.get(key)
    if (known) return known
    const read = readLines(name, left, right, isSubtotal)
    const values = []
    const [height, width] = [range.bottom - top + 1, range.right - left + 1]
    // Most formulas name single cells, which say all of this themselves.
    if (height > 1 || width > 1) rangePlaces.set(values, { top, left, height, width })
    for (let row = top; row <= bottom; row += 1) {
      looks += right - left + 1
      if (looks > MOST_LOOKS) throw new Unknown('')
      values.push(read(row))
    }
    if (top < bottom) ranges.set(key, values)
    // Only the latest are kept: the ranges of running totals are each a row longer, and all of them would fill the memory.
    if (ranges.size > MOST_RANGES) ranges.delete(ranges.keys().next().value)
    return values
  }

  const sound = new WeakSet()
  const checked = (value) => {
    if (sound.has(value)) return value
    const found = Array.isArray(value) ? cellsOf(value).find((each) => each?.error) : value
    if (found?.error) throw new CellError(found.error)
    if (Array.isArray(value)) sound.add(value)
    return value
  }
  const single = (value) => {
    if (!Array.isArray(value)) return value
    // Operators make a list of results out of a range, which is not done here.
    if (value.length !== 1 || value[0].length !== 1) throw new Unknown('')
    return value[0][0]
  }

  const opened = new Set()

  /** Answers what a name stands for, unless that is a place without "$", which is another one for each cell. */
  function findMeaning(name, sheet) {
    const key = name.toLowerCase()
    const meaning = names.get(`${sheet.toLowerCase()}!${key}`) ?? names.get(key)
    if (!meaning || meanings.has(meaning)) return meanings.get(meaning)
    meanings.set(meaning, moveFormula(meaning, 1, 1) === meaning ? meaning : undefined)
    return meanings.get(meaning)
  }
  const meanings = new Map()

  function evaluateName(name, sheet) {
    const key = name.toLowerCase()
    const meaning = findMeaning(name, sheet)
    // A name whose formula contains the name itself has no end.
    if (meaning === undefined || opened.has(key)) throw new Unknown(name)
    opened.add(key)
    try {
      return evaluate(parseFormula(meaning), sheet)
    } finally {
      opened.delete(key)
    }
  }

  /** The range from a cell to another that a formula finds, as in A1:INDEX(A:A,9). */
  function findSpan({ left: first, right: end }, sheet) {
    if (end.type === 'range') return joinPlaces(first, end)
    const [range, ...place] = end.args ?? []
    if (end.name !== 'INDEX' || range?.type !== 'range') throw new Unknown(end.name)
    const [row, column = 1] = place.map((node) => toNumber(single(checked(evaluate(node, sheet)))))
    if (!(row >= 1 && column >= 1)) throw new Unknown(end.name)
    const [top, left] = [range.top + Math.trunc(row) - 1, range.left + Math.trunc(column) - 1]
    if (top > range.bottom || left > range.right) throw new CellError('#REF!')
    return joinPlaces(first, { top, left, bottom: top, right: left })
  }

  /** The range to which OFFSET moves another one, often as long as its column is filled. */
  function findMoved([range, ...numbers], sheet) {
    if (range?.type !== 'range') throw new Unknown('OFFSET')
    const read = (node) => Math.trunc(toNumber(single(checked(evaluate(node, sheet)))))
    const [rows, columns, height, width] = numbers.map((node) =>
      node.value === null ? undefined : read(node),
    )
    const [top, left] = [range.top + (rows ?? 0), range.left + (columns ?? 0)]
    const bottom = top + (height ?? range.bottom - range.top + 1) - 1
    const right = left + (width ?? range.right - range.left + 1) - 1
    if (top < 1 || left < 1 || bottom > 1_048_576 || right > 16_384) throw new CellError('#REF!')
    if (bottom < top || right < left) throw new Unknown('OFFSET')
    return { sheet: range.sheet, top, left, bottom, right }
  }

  function evaluate(tree, sheet) {
    const inner = (node) => checked(evaluate(node, sheet))
    if (tree.type === 'value') return checked(tree.value)
    if (tree.type === 'range') {
      if (!isPlaceOf(reader.cell, tree, sheet)) return readRange(tree, sheet)
      reader.readsItself = true
      return [[reader.cell.value]]
    }
    if (tree.type === 'span') return readRange(findSpan(tree, sheet), sheet)
    if (tree.type === 'operation')
      return operate(tree.sign, single(inner(tree.left)), single(inner(tree.right)))
    const { name, args } = tree
    if (tree.type === 'name') return evaluateName(name, sheet)
    if (name === 'IF') {
      const isTrue = toBoolean(single(inner(args[0])))
      if (isTrue) return args[1] ? inner(args[1]) : true
      return args[2] ? inner(args[2]) : false
    }
    if (['IFERROR', 'IFNA', 'ISERROR', 'ISNA'].includes(name)) {
      const error = findError(() => inner(args[0]))
      const isMeant = error !== undefined && (!name.endsWith('NA') || error === '#N/A')
      if (name.startsWith('IS')) return isMeant
      return isMeant ? inner(args[1]) : inner(args[0])
    }
    if ((name === 'TODAY' || name === 'NOW') && !starts1904) {
      const now = new Date()
      const local = toDay(new Date(now.getTime() - now.getTimezoneOffset() * 60_000))
      return name === 'NOW' ? local : Math.floor(local)
    }
    if (name === 'OFFSET') return readRange(findMoved(args, sheet), sheet)
    if (name === 'INDIRECT' && args.length === 1) {
      const place = parseFormula(toText(single(inner(args[0]))))
      if (['range', 'name'].includes(place.type)) return evaluate(place, sheet)
      throw new CellError('#REF!')
    }
    if (['ROW', 'COLUMN'].includes(name) && args[0]?.type === 'range') {
      const [first, last] = name === 'ROW' ? [args[0].top, args[0].bottom] : [args[0].left, args[0].right]
      if (first === last) return first
    }
    if (!Object.hasOwn(FUNCTIONS, name) || (starts1904 && DATES.has(name))) throw new Unknown(name)
    if (name === 'SUMPRODUCT') reader.hasLists = true
    const values = args.map((node) => {
      const isSubtotal = name === 'SUBTOTAL' && node.type === 'range'
      const value = isSubtotal ? readRange(node, sheet, true) : evaluate(node, sheet)
      return name.startsWith('COUNT') || (PICKING.has(name) && Array.isArray(value)) ? value : checked(value)
    })
    // Where one cell belongs, a function takes the one beside the formula. Within SUMPRODUCT it would make a list of results,
    // which is not done here.
    standIn(reader.hasLists ? undefined : reader.cell)
    return FUNCTIONS[name](...values)
  }

  const formulas = []
  for (const [sheet, rows] of sheets) {
    for (const cells of rows.values()) {
      for (const cell of cells.values()) if (cell.formula !== undefined) formulas.push({ cell, sheet })
    }
  }

  /**
   * Calculates a formula and all that it needs. Formulas on whose way one was too deep wait here, and the last goes first. The
   * other cells of the range that was being read here may be as deep, and begin here as well.
   */
  function calculateFrom(first) {
    const waiting = []
    let next = first
    while (next) {
      try {
        resultOf(next.cell, next.sheet)
      } catch (error) {
        if (!(error instanceof TooDeep)) throw error
        const [start, ...others] = error.formulas.toReversed()
        waiting.push({ ...start, cells: openCells(start.range) }, ...others)
      }
      const last = waiting.at(-1)
      const cell = last?.cells?.next().value
      next = cell ? { cell, sheet: last.range.name } : waiting.pop()
      if (!cell) done.delete(next?.cell)
    }
  }
  let open = formulas
  let before
  do {
    before = open.length
    hasMet = false
    changed.clear()
    for (const { cell } of open) done.delete(cell)
    open.forEach(calculateFrom)
    // Whoever met a formula that was under way may find its result now.
    if (hasMet) open = open.filter(({ cell }) => done.get(cell).isUnknown)
    isAgain = true
  } while (open.length < before)
  const results = formulas.flatMap(({ cell, sheet }) => {
    const { value, isChanged, isUnknown } = done.get(cell)
    if (!isChanged) return []
    return isUnknown ? { cell, sheet } : { cell, sheet, value }
  })
  const isAllKnown = results.every((result) => 'value' in result)
  // Where there was too much to look at, results are unknown for another reason than the day.
  if (!isDayAsked || isAllKnown || looks > MOST_LOOKS) return results
  // What is unknown because of the new day alone keeps its result: ages would be gone with any change. The second round only
  // tells which cells depend on another change, since its values are of the old day.
  const others = new Set(calculate(sheets, names, { ...options, isSameDay: true }).map(({ cell }) => cell))
  return results.filter((result) => 'value' in result || others.has(result.cell))
}

/** The index of the first of `rows` that is not above `top`. */
function findFirst(rows, top) {
  let [low, high] = [0, rows.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (rows[middle] < top) low = middle + 1
    else high = middle
  }
  return low
}

function findError(read) {
  try {
    read()
    return undefined
  } catch (error) {
    if (error instanceof CellError) return error.message
    throw error
  }
}

const parts = (tree) =>
  tree.args ?? [tree.left, tree.right].filter((node) => node !== null && typeof node === 'object')

const joinPlaces = (one, other) => ({
  sheet: one.sheet,
  left: Math.min(one.left, other.left),
  top: Math.min(one.top, other.top),
  right: Math.max(one.right, other.right),
  bottom: Math.max(one.bottom, other.bottom),
})

const isUnreadable = (error) => error instanceof Unknown || error instanceof Malformed

/** A formula that cannot be read here still tells which places it looks at, unless it is no formula at all. */
function readFormula(formula, row) {
  try {
    return parseFormula(formula, row)
  } catch (error) {
    if (!isUnreadable(error)) throw error
  }
  try {
    return { type: 'call', name: '', args: listPlaces(formula) }
  } catch (error) {
    if (!isUnreadable(error)) throw error
    return { type: 'name', name: '' }
  }
}

function measure(rows) {
  let [right, bottom] = [1, 1]
  for (const [row, cells] of rows) {
    bottom = Math.max(bottom, row)
    for (const column of cells.keys()) right = Math.max(right, column)
  }
  return { right, bottom }
}

const hasChange = (rows) => rows.values().some((cells) => cells.values().some(({ isChanged }) => isChanged))

/** Adds two numbers as a spreadsheet does: a result that comes from rounding alone, as of 0.3 - 0.1 - 0.2, is 0. */
function add(one, other) {
  const sum = one + other
  return Math.abs(sum) < Math.abs(one) * 2 ** -48 ? 0 : sum
}

function operate(sign, left, right) {
  switch (sign) {
    case '&':
      return toText(left) + toText(right)
    case '+':
      return add(toNumber(left), toNumber(right))
    case '-':
      return add(toNumber(left), -toNumber(right))
    case '*':
      return toNumber(left) * toNumber(right)
    case '^':
      return toNumber(left) ** toNumber(right)
    case '/':
      if (toNumber(right) === 0) throw new CellError('#DIV/0!')
      return toNumber(left) / toNumber(right)
    default: {
      const order = Math.sign(compare(left, right))
      return {
        '=': order === 0,
        '<>': order !== 0,
        '<': order < 0,
        '>': order > 0,
        '<=': order <= 0,
        '>=': order >= 0,
      }[sign]
    }
  }
}

export const readError = (text) => (ERRORS.test(text) ? { error: text } : text)
