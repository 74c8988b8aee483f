/** Reads formulas into a tree that can be calculated. */
import { toColumn } from './cells.mjs'

/** Thrown for a formula that cannot be calculated here. The program that opens the file does that. */
export class Unknown extends Error {}
/** Thrown for a formula that no spreadsheet program would accept. A file with a single one counts as damaged. */
export class Malformed extends Error {}

/** The sheet of a place. One name may stand for several sheets, such as "January:March". */
const SHEET = /(?:'((?:[^']|'')+)'|([\p{L}_][\p{L}\p{N}_.]*(?::[\p{L}_][\p{L}\p{N}_.]*)?))!/u
const CELL = /\$?[A-Z]{1,3}\$?\d{1,7}/i
/** References to columns of tables, such as `Sales[Amount]` and `Sales[[#This Row],[Amount]]`. */
export const TABLE_REFERENCE = /([\p{L}_\\][\p{L}\p{N}_.\\]*)\[(?:[^[\]]|\[[^[\]]*\])*\]/gu
const TOKEN = new RegExp(
  [
    /(?<space>\s+)/,
    /"(?<text>(?:[^"]|"")*)"/,
    /(?<error>#(?:N\/A|REF!|DIV\/0!|VALUE!|NAME\?|NUM!|NULL!))/,
    new RegExp(
      `(?:${SHEET.source})?(?:(?<area>${CELL.source}:${CELL.source})|(?<columns>\\$?[A-Z]{1,3}:\\$?[A-Z]{1,3})(?![A-Z\\d(])|(?<lines>\\$?\\d+:\\$?\\d+)|(?<cell>${CELL.source}))(?![\\p{L}\\p{N}_(.!])`,
      'iu',
    ),
    /(?<number>(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)/,
    /(?<name>[\p{L}_][\p{L}\p{N}_.]*)/u,
    /(?<sign><=|>=|<>|[-+*/^&=<>%(),:{};[\]!@#])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'iuy',
)

function* tokens(formula) {
  TOKEN.lastIndex = 0
  let place = 0
  while (place < formula.length) {
    TOKEN.lastIndex = place
    const found = TOKEN.exec(formula)
    if (!found) throw new Malformed(formula)
    place = TOKEN.lastIndex
    yield found
  }
}

function readSheet(text) {
  const found = SHEET.exec(text)
  return found?.[1]?.replaceAll("''", "'") ?? found?.[2]
}

function readPlace(found) {
  const { area, cell, columns, lines } = found.groups
  const place = area ?? cell ?? columns ?? lines
  return place && { type: 'range', sheet: readSheet(found[0].slice(0, -place.length)), ...readRange(place) }
}

/** The cells and names that a formula has, also one that cannot be calculated here. */
export function listPlaces(formula) {
  return [...tokens(formula)].flatMap((found) => {
    const { name } = found.groups
    // A place behind a bracket lies in another file, as in [1]Prices!A1 and [1]!Rate.
    if (/\]!?$/.test(formula.slice(0, found.index))) return []
    const isCall = formula[found.index + found[0].length] === '('
    return (
      readPlace(found) ?? (name && !isCall && !/^(?:true|false)$/i.test(name) ? { type: 'name', name } : [])
    )
  })
}

const STRENGTH = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 6,
}

/** `row` is the row in which the formula stands, which ROW() gives. */
export function parseFormula(formula, row) {
  const list = [...tokens(formula.replace(/^=/, ''))].filter(({ groups }) => groups.space === undefined)
  // Lists in braces, columns of tables and references to other files are valid, but not read here.
  const isForeign = list.some(({ groups }) => /^[{}[\]!:@#]$/.test(groups.sign ?? ''))
  const stop = () => {
    throw isForeign ? new Unknown(formula) : new Malformed(formula)
  }
  let place = 0
  const isSign = (sign) => list[place]?.groups.sign === sign
  const take = (sign) => {
    if (!isSign(sign)) stop()
    place += 1
  }

  function expression(least = 0) {
    let left = prefix()
    for (;;) {
      const sign = list[place]?.groups.sign
      if (sign === '%') {
        place += 1
        left = { type: 'operation', sign: '/', left, right: { type: 'value', value: 100 } }
      } else if (STRENGTH[sign] > least) {
        place += 1
        left = { type: 'operation', sign, left, right: expression(STRENGTH[sign]) }
      } else return left
    }
  }

  function prefix() {
    if (isSign('-') || isSign('+')) {
      const { sign } = list[place++].groups
      // A minus in front binds more than "^" in spreadsheets: there -2^2 is 4.
      const right = expression(5.5 + 1)
      return sign === '-' ? { type: 'operation', sign: '-', left: { type: 'value', value: 0 }, right } : right
    }
    if (isSign('(')) {
      place += 1
      const inner = expression()
      take(')')
      return inner
    }
    const found = list[place++]
    if (!found) stop()
    const { text, error, number, name, area, cell, columns, lines } = found.groups
    if (text !== undefined) return { type: 'value', value: text.replaceAll('""', '"') }
    if (error) return { type: 'value', value: { error } }
    if (number) return { type: 'value', value: Number(number) }
    const range = area ?? cell ?? columns ?? lines
    if (range) {
      const left = readPlace(found)
      if (!isSign(':')) return left
      // A range up to a calculated place, such as A1:INDEX(A:A,9).
      place += 1
      return { type: 'span', left, right: prefix() }
    }
    if (!name) stop()
    if (!isSign('(')) {
      if (/^(?:true|false)$/i.test(name)) return { type: 'value', value: /^true$/i.test(name) }
      return { type: 'name', name }
    }
    place += 1
    const args = []
    while (!isSign(')')) {
      args.push(isSign(',') ? { type: 'value', value: null } : expression())
      if (isSign(')')) break
      take(',')
      // The last argument of a function may be left out as well.
      if (isSign(')')) args.push({ type: 'value', value: null })
    }
    take(')')
    if (name.toUpperCase() === 'ROW' && !args.length && row) return { type: 'value', value: row }
    return { type: 'call', name: name.toUpperCase().replace(/^_XLFN\.(?:_XLWS\.)?/, ''), args }
  }

  const tree = expression()
  if (place < list.length) stop()
  return tree
}

/** Functions from after 2007 stand in files with the mark "_xlfn.", without which programs don't know them. */
const NEWER =
  /(?<![\w.])(?:XLOOKUP|XMATCH|TEXTJOIN|CONCAT|IFS|SWITCH|MAXIFS|MINIFS|IFNA|DAYS|STDEV\.[SP]|VAR\.[SP]|RANK\.(?:EQ|AVG)|PERCENTILE\.(?:INC|EXC)|QUARTILE\.(?:INC|EXC)|MODE\.SNGL|NORM\.\w+|ISOWEEKNUM|NUMBERVALUE|UNICHAR|UNICODE|FORMULATEXT|XOR|LET|LAMBDA|UNIQUE|SEQUENCE)(?=\()/gi

/** Calls `change` with each part of a formula that stands outside of quotes. */
export const outsideTexts = (formula, change) =>
  formula.replace(/"(?:[^"]|"")*"|[^"]+/g, (part) => (part.startsWith('"') ? part : change(part)))

export const toStored = (formula) =>
  outsideTexts(formula, (part) => part.replace(NEWER, (name) => `_xlfn.${name.toUpperCase()}`))

export const toShown = (formula) => outsideTexts(formula, (part) => part.replace(/_xlfn\.(?:_xlws\.)?/g, ''))

function readRange(text) {
  const [first, last = first] = text.replaceAll('$', '').split(':')
  const read = (part) => [/[A-Z]+/i.exec(part)?.[0], /\d+/.exec(part)?.[0]]
  const [[letters, row], [lastLetters, lastRow]] = [read(first), read(last)]
  const columns = [letters ? toColumn(letters) : 1, lastLetters ? toColumn(lastLetters) : 16384]
  const rows = [Number(row ?? 1), Number(lastRow ?? 1_048_576)]
  return {
    left: Math.min(...columns),
    right: Math.max(...columns),
    top: Math.min(...rows),
    bottom: Math.max(...rows),
  }
}
