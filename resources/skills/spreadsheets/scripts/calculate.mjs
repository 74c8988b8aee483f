/**
 * Calculates a workbook, so that its results are there before anybody has opened it: readers, previews and the agent
 * itself see them. Formulas that cannot be calculated here keep no result that may be wrong by now.
 */

import { Malformed, moveFormula, parseFormula, Unknown } from './formula.mjs'
import { CellError, cellsOf, compare, FUNCTIONS, toBoolean, toNumber, toText } from './functions.mjs'
import { toDay } from './shared/cells.mjs'

const ERRORS = /^#(?:N\/A|REF!|DIV\/0!|VALUE!|NAME\?|NUM!|NULL!)$/
const DEEPEST = 400
const MOST_RANGES = 30

/**
 * `sheets`: by their names, maps from rows to maps from columns to `{ row, value, formula, isChanged, isUnknown }`. `names`: what
 * the names of the workbook stand for, such as "Prices!$B$2" for "vat"; those of one sheet as "prices!vat". Answers what became of
 * each formula that depends on a change or has no result yet: `{ cell, value }`, or without a value where it is unknown.
 */
export function calculate(sheets, names) {
  const done = new Map()
  const byName = new Map([...sheets].map(([name, rows]) => [name.toLowerCase(), { rows, ...measure(rows) }]))
  const hasChanges = [...sheets.values()].some(hasChange)
  let depth = 0

  /** Answers the value, and whether it can differ from the one in the file. */
  function resultOf(cell, sheet) {
    if (!cell) return { value: null, isChanged: false }
    if (cell.formula === undefined) return { value: cell.value, isChanged: Boolean(cell.isChanged) }
    if (done.has(cell)) return done.get(cell)
    // A circle, or one formula below the other for thousands of rows.
    if (depth > DEEPEST) return { isUnknown: true, isChanged: true }
    done.set(cell, { isUnknown: true, isChanged: true })
    depth += 1
    const found = findResult(cell, sheet)
    depth -= 1
    done.set(cell, found)
    return found
  }

  function findResult(cell, sheet) {
    let tree
    try {
      tree = parseFormula(cell.formula, cell.row)
    } catch (error) {
      if (!(error instanceof Unknown) && !(error instanceof Malformed)) throw error
    }
    // A formula that cannot be read, or that finds its cells itself, may look at anything.
    const isOpen =
      !tree ||
      hasNames(tree) ||
      calls(tree).some((name) => ['INDIRECT', 'OFFSET', 'TODAY', 'NOW', 'RAND'].includes(name))
    // Many programs store no results, and what adds these up would take them for nothing.
    if (!cell.isChanged && !cell.isUnknown && !(isOpen ? hasChanges : usesChange(tree, sheet)))
      return { value: cell.value, isChanged: false }
    return { ...(tree ? tryValue(tree, sheet) : { isUnknown: true }), isChanged: true }
  }

  const usesChange = (tree, sheet) => {
    if (tree.type !== 'range') return parts(tree).some((node) => usesChange(node, sheet))
    const { left, top, right, bottom } = tree
    const key = [left, top, right, bottom, (tree.sheet ?? sheet).toLowerCase()].join()
    if (!changed.has(key)) changed.set(key, hasChanged(tree, sheet))
    return changed.get(key)
  }
  const changed = new Map()
  const hasChanged = (range, sheet) => {
    for (const { cell, name } of cellsIn(range, sheet)) if (resultOf(cell, name).isChanged) return true
    return false
  }

  function tryValue(tree, sheet) {
    try {
      const value = single(checked(evaluate(tree, sheet)))
      if (typeof value === 'number' && !Number.isFinite(value)) return { value: { error: '#NUM!' } }
      return { value: value ?? 0 }
    } catch (error) {
      if (error instanceof CellError) return { value: { error: error.message } }
      if (!(error instanceof Unknown) && !(error instanceof Malformed)) throw error
      return { isUnknown: true }
    }
  }

  /** Within what the sheet holds: a whole column has a million rows. */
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

  function* cellsIn(range, own) {
    if (!byName.has((range.sheet ?? own).toLowerCase())) return
    const { name, rows, left, right, top, bottom } = limit(range, own)
    for (let row = top; row <= bottom; row += 1) {
      for (let column = left; column <= right; column += 1) {
        const cell = rows.get(row)?.get(column)
        if (cell) yield { cell, name }
      }
    }
  }

  /** A column of thousands of lookups reads the same cells each time. */
  const ranges = new Map()

  function readRange(range, own) {
    const { name, rows, left, right, top, bottom } = limit(range, own)
    const key = [left, top, right, bottom, name].join()
    const known = ranges.get(key)
    if (known) return known
    const values = []
    for (let row = top; row <= bottom; row += 1) {
      const line = []
      for (let column = left; column <= right; column += 1) {
        const found = resultOf(rows.get(row)?.get(column), name)
        if (found.isUnknown) throw new Unknown('')
        line.push(found.value)
      }
      values.push(line)
    }
    if (top < bottom) ranges.set(key, values)
    // Others grow with each row, and would take the square of its room.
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
    // A whole range where one value belongs: that spills over several cells.
    if (value.length !== 1 || value[0].length !== 1) throw new Unknown('')
    return value[0][0]
  }

  const opened = new Set()

  function evaluateName(name, sheet) {
    const key = name.toLowerCase()
    const meaning = names.get(`${sheet.toLowerCase()}!${key}`) ?? names.get(key)
    // Without "$" it stands for another place in each cell. One that names itself has no end.
    if (meaning === undefined || moveFormula(meaning, 1, 1) !== meaning || opened.has(key))
      throw new Unknown(name)
    opened.add(key)
    try {
      return evaluate(parseFormula(meaning), sheet)
    } finally {
      opened.delete(key)
    }
  }

  function evaluate(tree, sheet) {
    const inner = (node) => checked(evaluate(node, sheet))
    if (tree.type === 'value') return checked(tree.value)
    if (tree.type === 'range') return readRange(tree, sheet)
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
    if (name === 'TODAY' || name === 'NOW') {
      const now = new Date()
      const local = toDay(new Date(now.getTime() - now.getTimezoneOffset() * 60_000))
      return name === 'NOW' ? local : Math.floor(local)
    }
    if (name === 'INDIRECT' && args.length === 1) {
      const place = parseFormula(toText(single(inner(args[0]))))
      if (['range', 'name'].includes(place.type)) return evaluate(place, sheet)
      throw new CellError('#REF!')
    }
    if (['ROW', 'COLUMN'].includes(name) && args[0]?.type === 'range') {
      const [first, last] = name === 'ROW' ? [args[0].top, args[0].bottom] : [args[0].left, args[0].right]
      if (first === last) return first
    }
    if (!Object.hasOwn(FUNCTIONS, name)) throw new Unknown(name)
    const values = args.map((node) => (name.startsWith('COUNT') ? evaluate(node, sheet) : inner(node)))
    return FUNCTIONS[name](...values)
  }

  const results = []
  for (const [name, rows] of sheets) {
    for (const cells of rows.values()) {
      for (const cell of cells.values()) {
        if (cell.formula === undefined) continue
        const { value, isChanged, isUnknown } = resultOf(cell, name)
        if (isChanged) results.push(isUnknown ? { cell, sheet: name } : { cell, sheet: name, value })
      }
    }
  }
  return results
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

const hasNames = (tree) => tree.type === 'name' || (tree.type !== 'range' && parts(tree).some(hasNames))

const calls = (tree) =>
  [tree.name, ...(tree.type === 'range' ? [] : parts(tree).flatMap(calls))].filter(Boolean)

function measure(rows) {
  let [right, bottom] = [1, 1]
  for (const [row, cells] of rows) {
    bottom = Math.max(bottom, row)
    for (const column of cells.keys()) right = Math.max(right, column)
  }
  return { right, bottom }
}

const hasChange = (rows) => rows.values().some((cells) => cells.values().some(({ isChanged }) => isChanged))

/** What only the last digits leave over, as of 0.3 - 0.1 - 0.2, is nothing in a spreadsheet. */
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
