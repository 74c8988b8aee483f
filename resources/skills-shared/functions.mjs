/** The functions of spreadsheets that can be calculated here. Ranges arrive as lists of rows. */

import { fromDay, readDate, toDay } from './cells.mjs'
import { Unknown } from './formula.mjs'

/** "#N/A" and its like are thrown, and become the value of the cell. */
export class CellError extends Error {}
/**
 * Throws instead of answering, so it can stand as a branch of `??` and `? :` expressions, and
 * nothing behind it runs.
 */
const fail = (name) => {
  throw new CellError(name)
}

/**
 * Empty cells (null) become 0, and booleans 1 or 0. Texts are tried as a number, then as a date.
 * Blank ones give #VALUE!, since `Number('')` would make them 0.
 */
export function toNumber(value) {
  if (typeof value === 'number') return value
  if (value === null || typeof value === 'boolean') return Number(value)
  const number = String(value).trim() ? Number(value) : fail('#VALUE!')
  if (!Number.isNaN(number)) return number
  const day = readDate(value)
  // "1,500" and "5/6/2024" mean something else in each country.
  if (day === undefined && /\d/.test(value) && !/\p{L}/u.test(value)) throw new Unknown(value)
  return day ?? fail('#VALUE!')
}
/**
 * Numbers are cut to 15 digits, so 0.1 + 0.2 becomes "0.3"; the outer `Number` drops the zeros
 * that `toPrecision` appends. Empty cells become "".
 */
export const toText = (value) => {
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(Number(value.toPrecision(15))) : (value ?? '')
}
/**
 * Numbers other than 0 are true, null is false. A text has to be TRUE or FALSE in any case of
 * letters, else it gives #VALUE!, also when it is "".
 */
export const toBoolean = (value) => {
  if (typeof value !== 'string') return Boolean(value)
  return /^true$/i.test(value) || (/^false$/i.test(value) ? false : fail('#VALUE!'))
}

/**
 * Numbers sort before texts, and texts before booleans. Null has no rank, so `compare` replaces it
 * beforehand and `findPlace` passes over empty cells.
 */
const rank = (value) => ({ number: 0, string: 1, boolean: 2 })[typeof value]

/**
 * Answers a number below, at or above 0, as sorting functions do. Its sign has a meaning, its size
 * does not.
 */
export function compare(one, other) {
  // An empty cell takes the type of what stands beside it: "" beside a text, false beside a
  // boolean, else 0. So it equals each of these three.
  const empty = (value, beside) => value ?? { string: '', boolean: false }[typeof beside] ?? 0
  const [left, right] = [empty(one, other), empty(other, one)]
  if (rank(left) !== rank(right)) return rank(left) - rank(right)
  if (typeof left !== 'string') {
    // Spreadsheets compare the first 15 digits: 0.1 + 0.2 is 0.3 there. This is slow, so only close numbers are written out.
    if (Math.abs(left - right) > Math.abs(left) * 1e-14) return left - right
    // `toPrecision` gives texts, which the minus turns into numbers again: 0.30000000000000004 and
    // 0.3 both become 0.300000000000000, which leaves 0.
    return Number(left).toPrecision(15) - Number(right).toPrecision(15)
  }
  const [first, second] = [left.toLowerCase(), right.toLowerCase()]
  return first === second ? 0 : inOrder(first, second)
}

/** Compares texts in the order of the alphabet, in which "Ä" stands before "b". */
const { compare: inOrder } = new Intl.Collator('en')

const isRange = Array.isArray
/**
 * Keeps the flat list of each range, so that many formulas over one range flatten it once. The
 * list is shared: callers must not change it, nor the range after its first use.
 */
const flat = new WeakMap()
export function cellsOf(argument) {
  if (!isRange(argument)) return [argument]
  if (!flat.has(argument)) flat.set(argument, argument.flat())
  return flat.get(argument)
}
/** Where ranges stand, and how large they are written. Of whole columns and rows only the part that is filled comes here. */
export const rangePlaces = new WeakMap()
/**
 * `one` reads this to find the row or column of the formula. It holds a single cell, so it has to
 * be set anew before the functions of another cell are called.
 */
let own
/** Says in which cell the formula stands whose functions are called next. */
export const standIn = (cell) => {
  own = cell
}
/**
 * Used for ranges that `rangePlaces` does not know. The width comes from the first row, so there
 * has to be one.
 */
const sizeOf = (rows) => ({ height: rows.length, width: rows[0].length })
/** Of several cells where one belongs, spreadsheets take the one in the row or column of the formula. */
const one = (argument) => {
  if (!isRange(argument)) return argument
  const { top, left, height, width } = rangePlaces.get(argument) ?? sizeOf(argument)
  if (height === 1 && width === 1) return argument[0][0] ?? null
  // For a formula in row 5, A2:A10 gives `argument[3]`, which is A5. Without a known place `top`
  // is undefined, the index becomes NaN and nothing is found.
  const row = width === 1 ? argument[own?.row - top] : undefined
  const value = height === 1 ? argument[0][own?.column - left] : row?.[0]
  // Nothing is found when the formula stands outside the range's rows or columns, when the range
  // is several cells both high and wide, or when the cell lies beyond the filled part.
  if (value === undefined) throw new Unknown('')
  return value
}
/**
 * `otherwise` stands in for an argument that was left out, which is undefined. Null is an empty
 * value and becomes 0: LEFT with a null count gives "", without a count one letter.
 */
const number = (argument, otherwise) => (argument === undefined ? otherwise : toNumber(one(argument)))
const text = (argument) => toText(one(argument))
/** The numbers among the arguments. Texts in a range do not count; those in the formula itself do. */
const numbers = (args) =>
  args.flatMap((argument) =>
    isRange(argument) ? cellsOf(argument).filter((value) => typeof value === 'number') : [toNumber(argument)],
  )
/** The arguments of AND, OR and the like. As for `numbers`, texts in a range do not count. */
const booleans = (args) => {
  const values = args.flatMap((argument) =>
    isRange(argument)
      ? cellsOf(argument).filter((value) => value !== null && typeof value !== 'string')
      : [toBoolean(argument)],
  )
  // With no value left there is nothing to judge, and `every` would call the empty list true.
  return values.length ? values : fail('#VALUE!')
}
const sum = (values) => values.reduce((total, value) => total + value, 0)
const average = (values) => (values.length ? sum(values) / values.length : fail('#DIV/0!'))
/** `Math.min(...values)` would fail, since a column has more cells than a call takes arguments. */
const smallest = (values) => values.reduce((least, value) => Math.min(least, value), values[0] ?? 0)
/**
 * Starts from the first value, since a start of 0 would win over a list of negative numbers. An
 * empty list gives 0.
 */
const largest = (values) => values.reduce((most, value) => Math.max(most, value), values[0] ?? 0)
/**
 * `toSorted` makes a copy, so the order of the given list stays. Without the comparison numbers
 * would be sorted as texts, with 10 before 9.
 */
const sorted = (values) => values.toSorted((left, right) => left - right)

/**
 * `way` gets the size without its sign, which is put back afterwards, so -2.1 is rounded up to -3,
 * away from 0. Negative digits round before the point: 1234 with -2 gives 1200.
 */
const round = (value, digits, way) => {
  const factor = 10 ** digits
  // In JavaScript 1.005 * 100 is a little less than 100.5, but every spreadsheet rounds 1.005 to 1.01.
  const scaled = Number((Math.abs(value) * factor).toPrecision(15))
  return (Math.sign(value) * way(scaled)) / factor
}
const halfUp = (value) => Math.floor(value + 0.5)

/** Makes a test for cells from `wanted`, a value or a condition such as ">5", "<>" or "A*". */
function createTest(wanted) {
  // Without a text only the same value of the same type fits: 5 does not find the text "5". An
  // empty condition looks for 0, which empty cells do not fit.
  if (typeof wanted !== 'string') return (value) => value === (wanted ?? 0)
  // The signs of two characters stand first, else "<=5" would be read as "<" with the rest "=5".
  const [, sign, rest] = /^(<=|>=|<>|=|<|>)?(.*)$/s.exec(wanted)
  if (/^(?:true|false)$/i.test(rest)) {
    const isSame = (value) => value === toBoolean(rest)
    return sign === '<>' ? (value) => !isSame(value) : isSame
  }
  // An empty rest is no figure. `Number('')` is 0, so "" and "<>" would otherwise look for zeros.
  const figure = rest.trim() === '' ? undefined : Number.isNaN(Number(rest)) ? readDate(rest) : Number(rest)
  if (figure !== undefined) {
    const tests = {
      '<': (value) => value < figure,
      '>': (value) => value > figure,
      '<=': (value) => value <= figure,
      '>=': (value) => value >= figure,
    }
    // The type is checked first because JavaScript takes null for 0: an empty cell would fit "<5".
    if (tests[sign]) return (value) => typeof value === 'number' && tests[sign](value)
    // Equality also accepts a text that holds the same number, such as "05" for 5. Blank texts are
    // kept out, since they would count as 0.
    const isSame = (value) =>
      value === figure || (typeof value === 'string' && value.trim() !== '' && Number(value) === figure)
    return sign === '<>' ? (value) => !isSame(value) : isSame
  }
  if (sign && !['=', '<>'].includes(sign)) {
    return (value) =>
      typeof value === 'string' &&
      {
        '<': compare(value, rest) < 0,
        '>': compare(value, rest) > 0,
        '<=': compare(value, rest) <= 0,
        '>=': compare(value, rest) >= 0,
      }[sign]
  }
  const pattern = createPattern(rest)
  // With nothing behind the sign, "=" fits empty cells only, a bare "" also fits empty texts, and
  // "<>" fits all but empty cells.
  const isSame =
    rest === ''
      ? (value) => value === null || (!sign && value === '')
      : (value) => typeof value === 'string' && pattern.test(value)
  return sign === '<>' ? (value) => !isSame(value) : isSame
}

/**
 * The whole text has to fit, in any case of letters. "*" becomes ".*" and "?" becomes ".", while
 * "~" makes the next sign a plain one: "5~*" becomes `^5\*$`. Other signs with a meaning in
 * patterns are escaped.
 */
const createPattern = (words) =>
  new RegExp(
    `^${words.replace(/~([*?~])|[\\^$.+()[\]{}|*?]/g, (sign, plain) => (plain ? `\\${plain}` : ({ '*': '.*', '?': '.' }[sign] ?? `\\${sign}`)))}$`,
    'is',
  )

/** The places at which each range fits its condition. */
function matching(pairs) {
  // `pairs` alternates between a range and its condition. The tests are made once, before the
  // cells are walked through, and places count through a range row by row.
  const ranges = []
  for (let index = 0; index < pairs.length; index += 2) {
    ranges.push({ values: cellsOf(pairs[index]), fits: createTest(one(pairs[index + 1])) })
  }
  const places = []
  for (let place = 0; place < ranges[0].values.length; place += 1) {
    // A range shorter than the first gives undefined here, which the tests would not take for an
    // empty cell.
    if (ranges.every(({ values, fits }) => fits(values[place] ?? null))) places.push(place)
  }
  return places
}
/**
 * Refuses ranges of different size: spreadsheet programs stretch `values` to the size of `range`, over cells that are not
 * known here.
 */
const alike = (values, range) => {
  if (cellsOf(values).length !== cellsOf(range).length) throw new Unknown('SUMIF')
  return values
}
/**
 * An error counts only if its cell was picked, and then becomes the result of the whole function.
 * Texts, booleans and empty cells among the picked ones are dropped.
 */
const picked = (range, places) => {
  const cells = cellsOf(range)
  const values = places.map((place) => cells[place])
  const wrong = values.find((value) => value?.error)
  return wrong ? fail(wrong.error) : values.filter((value) => typeof value === 'number')
}

/**
 * Mode 0 finds the first equal value, with "*" and "?" in a wanted text as wildcards. Mode 1 finds
 * the last value that is not above the wanted one, which needs rising order: 25 in 10, 20, 30
 * gives index 1. Answers -1 if nothing fits.
 */
function findPlace(wanted, values, mode) {
  if (mode === 0) {
    const pattern = typeof wanted === 'string' && /[*?~]/.test(wanted) ? createPattern(wanted) : undefined
    return values.findIndex(
      (value) =>
        value !== null &&
        (pattern
          ? typeof value === 'string' && pattern.test(value)
          : rank(value) === rank(wanted) && compare(value, wanted) === 0),
    )
  }
  const fits = (value) =>
    value !== null && rank(value) === rank(wanted) && Math.sign(compare(value, wanted)) !== mode
  return values.findLastIndex(fits)
}
/**
 * Keeps the first column of each table, so that many VLOOKUPs over the same rows build it once.
 */
const firsts = new WeakMap()
function firstOf(rows) {
  if (!firsts.has(rows))
    firsts.set(
      rows,
      rows.map((each) => each[0] ?? null),
    )
  return firsts.get(rows)
}
const need = (place) => (place < 0 ? fail('#N/A') : place)
/** The index of a row or column that a formula names by its number. */
const indexIn = (size, argument) => {
  // Decimals are cut off, so 2.9 means the second. Below 1 gives #VALUE!, beyond `size` #REF!, and
  // the answer counts from 0.
  const place = Math.trunc(number(argument))
  if (place < 1) fail('#VALUE!')
  return place > size ? fail('#REF!') : place - 1
}

const date = (argument) => fromDay(number(argument))
/**
 * `month` counts from 0. `Date.UTC` carries what is too large or negative into other years, so
 * month 13 of 2024 is February 2025. Callers rely on this.
 */
const day = (year, month, dayOfMonth) => toDay(new Date(Date.UTC(year, month, dayOfMonth)))
const addMonths = (from, months) => {
  const start = date(from)
  const [year, month] = [start.getUTCFullYear(), start.getUTCMonth() + Math.trunc(number(months))]
  // Day 0 of the following month is the last day of this one. The day is held to it: January 31,
  // 2024 plus one month gives February 29.
  const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  return { year, month, dayOfMonth: Math.min(start.getUTCDate(), last), last }
}
/**
 * `less` is 1 for a sample and 0 for a whole population: 2 and 4 give about 1.414 or 1. Too few
 * values would divide by 0, so they give #DIV/0!.
 */
const deviation = (values, less) => {
  const middle = average(values)
  if (values.length <= less) fail('#DIV/0!')
  return Math.sqrt(sum(values.map((value) => (value - middle) ** 2)) / (values.length - less))
}
const TOTALS = {
  1: 'AVERAGE',
  2: 'COUNT',
  3: 'COUNTA',
  4: 'MAX',
  5: 'MIN',
  6: 'PRODUCT',
  7: 'STDEV',
  9: 'SUM',
}

/**
 * The keys are the names in capitals, as `parseFormula` gives them. Arguments left out arrive as
 * undefined. A function answers a value, throws CellError for an error that the cell shall show,
 * or Unknown for what is not calculated here.
 */
export const FUNCTIONS = {
  SUM: (...args) => sum(numbers(args)),
  AVERAGE: (...args) => average(numbers(args)),
  COUNT: (...args) => numbers(args).length,
  COUNTA: (...args) => args.flatMap(cellsOf).filter((value) => value !== null).length,
  COUNTBLANK: (range) => cellsOf(range).filter((value) => value === null || value === '').length,
  MIN: (...args) => smallest(numbers(args)),
  MAX: (...args) => largest(numbers(args)),
  PRODUCT: (...args) => numbers(args).reduce((total, value) => total * value, 1),
  MEDIAN: (...args) => {
    const values = sorted(numbers(args))
    if (!values.length) fail('#NUM!')
    // Four values take the indexes 1 and 2 and their mean. For an odd count both indexes are the
    // same.
    return (values[Math.floor((values.length - 1) / 2)] + values[Math.ceil((values.length - 1) / 2)]) / 2
  },
  STDEV: (...args) => deviation(numbers(args), 1),
  'STDEV.S': (...args) => deviation(numbers(args), 1),
  'STDEV.P': (...args) => deviation(numbers(args), 0),
  // Counts from the end of the rising order: place 2 reads `at(-2)`, the second largest. A place
  // beyond the list gives #NUM!.
  LARGE: (range, place) => sorted(numbers([range])).at(-number(place)) ?? fail('#NUM!'),
  SMALL: (range, place) => sorted(numbers([range]))[number(place) - 1] ?? fail('#NUM!'),
  RANK: (value, range, way) => {
    const wanted = number(value)
    const values = numbers([range])
    if (!values.includes(wanted)) fail('#N/A')
    // Equal values share a rank and the next one skips: in 9, 7, 7, 5 both 7s are 2 and 5 is 4. A
    // `way` other than 0 ranks from the smallest.
    return 1 + values.filter((each) => (number(way, 0) ? each < wanted : each > wanted)).length
  },
  ROUND: (value, digits) => round(number(value), number(digits, 0), halfUp),
  ROUNDUP: (value, digits) => round(number(value), number(digits, 0), Math.ceil),
  ROUNDDOWN: (value, digits) => round(number(value), number(digits, 0), Math.floor),
  INT: (value) => Math.floor(number(value)),
  ABS: (value) => Math.abs(number(value)),
  SQRT: (value) => (number(value) < 0 ? fail('#NUM!') : Math.sqrt(number(value))),
  POWER: (base, exponent) => number(base) ** number(exponent),
  // The result takes the sign of the divisor: MOD(-3,2) is -3 + 4 = 1, where `%` in JavaScript
  // gives -1.
  MOD: (value, by) =>
    number(by) ? number(value) - number(by) * Math.floor(number(value) / number(by)) : fail('#DIV/0!'),
  PI: () => Math.PI,
  AND: (...args) => booleans(args).every(Boolean),
  OR: (...args) => booleans(args).some(Boolean),
  NOT: (value) => !toBoolean(one(value)),
  TRUE: () => true,
  FALSE: () => false,
  SUMIF: (range, wanted, values = range) => sum(picked(alike(values, range), matching([range, wanted]))),
  COUNTIF: (range, wanted) => matching([range, wanted]).length,
  AVERAGEIF: (range, wanted, values = range) =>
    average(picked(alike(values, range), matching([range, wanted]))),
  SUMIFS: (values, ...pairs) => sum(picked(values, matching(pairs))),
  COUNTIFS: (...pairs) => matching(pairs).length,
  AVERAGEIFS: (values, ...pairs) => average(picked(values, matching(pairs))),
  MINIFS: (values, ...pairs) => smallest(picked(values, matching(pairs))),
  MAXIFS: (values, ...pairs) => largest(picked(values, matching(pairs))),
  SUMPRODUCT: (...ranges) => {
    const lists = ranges.map(cellsOf)
    if (lists.some((list) => list.length !== lists[0].length)) fail('#VALUE!')
    // Cells without a number count as 0, so their place adds nothing to the sum.
    return sum(
      lists[0].map((_, place) =>
        lists.reduce((total, list) => total * (typeof list[place] === 'number' ? list[place] : 0), 1),
      ),
    )
  },
  SUBTOTAL: (kind, ...ranges) => {
    // The remainder makes 109 the same as 9, which is SUM.
    const name = TOTALS[number(kind) % 100]
    if (!name) throw new Unknown('SUBTOTAL')
    return FUNCTIONS[name](...ranges)
  },
  VLOOKUP: (wanted, table, column, isNear) => {
    const rows = isRange(table) ? table : [[table]]
    // Left out, the last argument means a near match. An empty one is null, thus false, and asks
    // for an exact match.
    const mode = isNear === undefined || toBoolean(one(isNear)) ? 1 : 0
    const row = rows[need(findPlace(one(wanted), firstOf(rows), mode))]
    return row[indexIn(row.length, column)] ?? null
  },
  HLOOKUP: (wanted, table, line, isNear) => {
    const mode = isNear === undefined || toBoolean(one(isNear)) ? 1 : 0
    const place = need(findPlace(one(wanted), table[0] ?? [], mode))
    return table[indexIn(table.length, line)][place] ?? null
  },
  XLOOKUP: (wanted, keys, values, otherwise, mode) => {
    if (number(mode, 0) !== 0) throw new Unknown('XLOOKUP')
    const place = findPlace(one(wanted), cellsOf(keys), 0)
    if (place >= 0) return cellsOf(values)[place] ?? null
    return otherwise === undefined ? fail('#N/A') : one(otherwise)
  },
  MATCH: (wanted, range, mode) => {
    if (number(mode, 1) < 0) throw new Unknown('MATCH')
    return 1 + need(findPlace(one(wanted), cellsOf(range), number(mode, 1)))
  },
  INDEX: (range, row, column) => {
    const rows = isRange(range) ? range : [[range]]
    // Uses the size as written, not the filled part: a place in A:A below the last filled cell is
    // then empty instead of #REF!.
    const { height, width } = rangePlaces.get(range) ?? sizeOf(rows)
    // In a range of one row a single number counts columns: INDEX(A1:E1,3) is C1.
    const isLine = height === 1 && column === undefined
    const [line, place] = isLine ? [1, number(row)] : [number(row), number(column, 1)]
    if (!Math.trunc(line) || !Math.trunc(place)) throw new Unknown('INDEX')
    const index = indexIn(width, place)
    return rows[indexIn(height, line)]?.[index] ?? null
  },
  HYPERLINK: (address, label = address) => one(label),
  CHOOSE: (place, ...args) => args[Math.trunc(number(place)) - 1] ?? fail('#VALUE!'),
  CONCATENATE: (...args) => args.map(text).join(''),
  CONCAT: (...args) => args.flatMap(cellsOf).map(toText).join(''),
  TEXTJOIN: (between, skipsEmpty, ...args) =>
    args
      .flatMap(cellsOf)
      .map(toText)
      .filter((each) => each !== '' || !toBoolean(one(skipsEmpty)))
      .join(text(between)),
  LEFT: (value, count) => text(value).slice(0, number(count, 1)),
  // A count of 0 is handled apart, since `slice(-0)` would give the whole text.
  RIGHT: (value, count) => (number(count, 1) ? text(value).slice(-number(count, 1)) : ''),
  MID: (value, start, count) => text(value).slice(number(start) - 1, number(start) - 1 + number(count)),
  LEN: (value) => text(value).length,
  TRIM: (value) => text(value).trim().replace(/ +/g, ' '),
  UPPER: (value) => text(value).toUpperCase(),
  LOWER: (value) => text(value).toLowerCase(),
  SUBSTITUTE: (value, old, changed, place) => {
    if (place !== undefined) throw new Unknown('SUBSTITUTE')
    // The new text comes from a function because `replaceAll` gives "$&" and the like in a plain
    // text a meaning. An empty old text changes nothing; `replaceAll` would insert the new one
    // between all letters.
    return text(old) ? text(value).replaceAll(text(old), () => text(changed)) : text(value)
  },
  FIND: (wanted, value, start) => 1 + findText(text(value), text(wanted), number(start, 1)),
  SEARCH: (wanted, value, start) => {
    if (/[*?~]/.test(text(wanted))) throw new Unknown('SEARCH')
    return 1 + findText(text(value).toLowerCase(), text(wanted).toLowerCase(), number(start, 1))
  },
  EXACT: (left, right) => text(left) === text(right),
  VALUE: (value) => number(value),
  ISBLANK: (value) => one(value) === null,
  ISNUMBER: (value) => typeof one(value) === 'number',
  ISTEXT: (value) => typeof one(value) === 'string',
  DATE: (year, month, dayOfMonth) =>
    day(number(year) < 1900 ? number(year) + 1900 : number(year), number(month) - 1, number(dayOfMonth)),
  YEAR: (value) => date(value).getUTCFullYear(),
  MONTH: (value) => date(value).getUTCMonth() + 1,
  DAY: (value) => date(value).getUTCDate(),
  WEEKDAY: (value, kind) => {
    if (![1, 2].includes(number(kind, 1))) throw new Unknown('WEEKDAY')
    // Kind 1 counts from Sunday as 1. Kind 2 counts from Monday as 1, so Sunday, which is 0 in
    // JavaScript, becomes 7.
    return number(kind, 1) === 1 ? date(value).getUTCDay() + 1 : date(value).getUTCDay() || 7
  },
  DAYS: (end, start) => Math.floor(number(end)) - Math.floor(number(start)),
  DATEDIF: (start, end, unit) => {
    const days = FUNCTIONS.DAYS(end, start)
    if (days < 0) fail('#NUM!')
    const [from, to] = [date(start), date(end)]
    const years = to.getUTCFullYear() - from.getUTCFullYear()
    const isWhole = to.getUTCDate() >= from.getUTCDate()
    // A month that has begun but is not complete is taken off: March 15, 2022 to May 10, 2024 is
    // 26 - 1 = 25 months, so Y is 2 and YM is 1.
    const months = years * 12 + to.getUTCMonth() - from.getUTCMonth() - (isWhole ? 0 : 1)
    const counts = { Y: Math.floor(months / 12), M: months, YM: months % 12, D: days }
    const found = counts[text(unit).toUpperCase()]
    if (found === undefined) throw new Unknown('DATEDIF')
    return found
  },
  EDATE: (from, months) => {
    const { year, month, dayOfMonth } = addMonths(from, months)
    return day(year, month, dayOfMonth)
  },
  EOMONTH: (from, months) => {
    const { year, month, last } = addMonths(from, months)
    return day(year, month, last)
  },
  PMT: (rate, count, value, rest, when) => {
    const [interest, periods] = [number(rate), number(count)]
    // Without interest `growth` is 1 and the formula below would divide by 0. 1000 over 10 periods
    // gives -100: payments have the opposite sign of the value received.
    if (!interest) return -(number(value) + number(rest, 0)) / periods
    const growth = (1 + interest) ** periods
    return (
      (-interest * (number(value) * growth + number(rest, 0))) /
      ((growth - 1) * (1 + interest * number(when, 0)))
    )
  },
}

/**
 * `start` counts from 1 and the answer from 0, so FIND and SEARCH add 1. The place is counted from
 * the beginning of the text, not from `start`.
 */
function findText(whole, wanted, start) {
  const place = whole.indexOf(wanted, start - 1)
  return place < 0 ? fail('#VALUE!') : place
}
