/** Tables from files, in a database that lasts as long as the script. */
import { basename, extname } from 'node:path'
import { Refusal } from './shared/command-line.mjs'
import { findDecimals, isInDoubt } from './shared/csv.mjs'
import { openTable } from './shared/workbook.mjs'

/** Node says with each use that its database may still change. That is no news for an agent. */
async function openDatabase() {
  const { emitWarning } = process
  process.emitWarning = () => undefined
  const { DatabaseSync } = await import('node:sqlite')
  process.emitWarning = emitWarning
  return new DatabaseSync(':memory:')
}

/** `heads`: the row of the headings, where it is not found by itself; 0 where there are none. */
export async function loadTables(paths, heads) {
  const database = await openDatabase()
  // What stands before the decimals, by the text of a cell. SQL calls `num` with a cell alone, and only the rest of its
  // column says what "2.000 kg" means.
  const decimals = new Map()
  const num = (value, decimal = decimals.get(value)) => toNumber(value, decimal)
  database.function('num', { deterministic: true, varargs: true }, num)
  database.function('day', { deterministic: true, varargs: true }, toDay)
  database.function('fold', { deterministic: true }, fold)
  const tables = []
  for (const path of paths) {
    const sheets = (await openTable(path)).filter(({ isHidden }) => !isHidden)
    for (const sheet of sheets) {
      const own = toName(basename(path, extname(path)))
      const name = findFree(
        sheets.length > 1 ? `${own}_${toName(sheet.name)}` : own,
        tables.map((table) => table.name),
      )
      const table = readTable(sheet, heads)
      if (!table) continue
      tables.push({ name, path, sheet: sheet.name, ...table })
      fill(database, name, table)
      learnDecimals(decimals, table, sheet.decimalOf)
    }
  }
  if (!tables.length) throw new Refusal('There are no rows in these files.')
  return { database, tables }
}

/** Writes a name as all its spellings are: for SQL, "MÜLLER" is no "Müller", and a Mac writes "ü" as "u" and its dots. */
const fold = (value) => (value === null ? null : String(value).trim().normalize().toUpperCase())

/** The headings are in the first row that is filled for the most part: titles and remarks above them are not as wide. */
function readTable(sheet, heads) {
  const rows = []
  for (const { row, cells } of sheet.rows()) if (cells.size) rows.push({ row, cells })
  if (!rows.length) return undefined
  const widest = Math.max(...rows.slice(0, 50).map(({ cells }) => cells.size))
  const found = rows.findIndex(({ row, cells }) =>
    heads === undefined ? cells.size >= widest * 0.6 : row === heads,
  )
  if (found < 0 && heads !== 0) throw new Refusal(`"${sheet.name}" has nothing in row ${heads}.`)
  repeatNames(rows.slice(found + 1), sheet.joined?.() ?? [])
  const last = rows.reduce((most, { cells }) => Math.max(most, ...cells.keys()), 1)
  const columns = []
  for (let column = 1; column <= last; column += 1) {
    const title = rows[found]?.cells.get(column)?.value
    const isUsed = title !== undefined || rows.some(({ cells }, index) => index > found && cells.has(column))
    if (!isUsed) continue
    const name = findFree(
      toName(String(title ?? `column_${column}`)),
      columns.map((other) => other.name),
    )
    const unknown = rows.filter(({ cells }) => cells.get(column)?.isUnknown).length
    columns.push({ column, name, title: String(title ?? ''), unknown })
  }
  const values = rows
    .slice(found + 1)
    .map(({ row, cells }) => [row, ...columns.map(({ column }) => toValue(cells.get(column)?.value))])
  for (const [index, column] of columns.entries()) Object.assign(column, unify(values, index + 1))
  return { columns, values, headRow: rows[found]?.row }
}

/** A region that is joined over its shops stands only in the first of their rows, and belongs to all. An amount counts once. */
function repeatNames(rows, joined) {
  const lines = new Map(rows.map(({ row, cells }) => [row, cells]))
  for (const [first, last] of joined) {
    const cell = lines.get(first.row)?.get(first.column)
    if (typeof cell?.value !== 'string' || !isName(cell.value)) continue
    for (let row = first.row + 1; row <= last.row; row += 1) lines.get(row)?.set(first.column, cell)
  }
}

/** The most letters that a spreadsheet program lets into a cell. */
const LONGEST_TEXT = 32_767

function toValue(value) {
  if (value === undefined || value === '') return null
  if (typeof value === 'string') return value.slice(0, LONGEST_TEXT)
  return typeof value === 'boolean' ? Number(value) : value
}

/**
 * Chooses the type of a column. Customer numbers may be numbers in one file and texts in the other, and would not be found
 * there. So a column with a code such as "0815" has only texts, and the others get a type by which SQL reads "815" as a
 * number. They get none where that would also change a text such as "2.000".
 */
function unify(values, index) {
  const found = values.map((row) => row[index]).filter((value) => value !== null)
  const numbers = found.filter((value) => typeof value === 'number')
  const texts = found.filter((value) => typeof value === 'string')
  const code = texts.find((text) => /^0\d+$/.test(text))
  if (code && numbers.every((value) => Number.isSafeInteger(value))) {
    for (const row of values) if (row[index] !== null) row[index] = String(row[index])
    return { type: 'TEXT', code }
  }
  const isSure = texts.every((text) => /^(?:0|[1-9]\d{0,14})$/.test(text) || Number.isNaN(Number(text)))
  // Whole numbers get the type REAL, since SQL divides those of the type NUMERIC without a rest.
  return { type: isSure ? (numbers.length ? 'REAL' : 'NUMERIC') : '' }
}

const quote = (name) => `"${name.replaceAll('"', '""')}"`

function fill(database, name, { columns, values }) {
  const list = columns.map((column) => `, ${quote(column.name)} ${column.type}`)
  database.exec(`CREATE TABLE ${quote(name)} (row_number${list.join('')})`)
  const insert = database.prepare(
    `INSERT INTO ${quote(name)} VALUES (${Array(columns.length + 1)
      .fill('?')
      .join(', ')})`,
  )
  database.exec('BEGIN')
  for (const row of values) insert.run(...row)
  database.exec('COMMIT')
}

/** Makes a name that needs no quotes in SQL: "Unit price (€)" becomes unit_price. */
function toName(text) {
  const plain = text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '_')
    .replace(/^_+|_+$/g, '')
  if (!plain) return 'column'
  return /^\d/.test(plain) || RESERVED.has(plain) ? `_${plain}` : plain
}

const RESERVED = new Set(
  'all and as asc between by case check column create date default delete desc distinct drop else end except exists for foreign from group having in index insert into is join key left like limit not null on or order primary references right row rows select set table then to union unique update using values when where with'
    .split(' ')
    .filter((word) => word !== 'date'),
)

function findFree(name, taken) {
  let free = name
  for (let number = 2; taken.includes(free) || free === 'row_number'; number += 1) free = `${name}_${number}`
  return free
}

/** Notes in `decimals` what stands before the decimals in texts such as "2.000 kg", or "both" where columns disagree. */
function learnDecimals(decimals, { columns, values }, known) {
  const texts = values.map((row) => row.map((value) => (typeof value === 'string' ? value : '')))
  const decimalOf = known ?? findDecimals(texts)
  for (const [index, column] of columns.entries()) {
    for (const row of texts) {
      const text = row[index + 1]
      const figure = /[.,]\d{3}/.test(text) ? findFigure(text) : ''
      if (!isInDoubt(figure)) continue
      const hasUnit = !isInDoubt(withoutPercent(text))
      const earlier = decimals.get(text)
      const usual = hasUnit ? ofThousands(figure) : earlier
      const decimal = decimalOf(known ? column.column - 1 : index + 1, hasUnit) ?? usual
      column.isInDoubt ||= !decimal
      decimals.set(text, earlier && earlier !== decimal ? 'both' : decimal)
    }
  }
}

/** Takes off the percent sign: "2.000 %" is as doubtful as "2.000", since nobody counts thousands of percent. */
const withoutPercent = (text) => text.replace('%', '').trim()

/**
 * Chooses the sign before the decimals of a doubtful amount with a unit, such as "$2.000": whole thousands are far more
 * frequent than three decimals.
 */
const ofThousands = (figure) => (figure.includes('.') ? ',' : '.')

/** The sign of a currency, such as "₹" and "US$", or its short name. */
const CURRENCY = `(?:(?:(?<!\\p{L})[A-Z]{1,3})?\\p{Sc}|(?<!\\p{L})(?:RMB|RM|Rp|Rs|S/|K[Ss]h|kr|S?Fr|zł|Kč|[Ee]uro|${Intl.supportedValuesOf('currency').join('|')})(?!\\p{L})\\.?)`

const FACTORS = [
  [/\d\s*亿/, 1e8],
  [/\d\s*万/, 1e4],
  [/\d\s*(?:billion|bn|mrd|milliarden?)\b/i, 1e9],
  [/\dB\b/, 1e9],
  [/\d\s*(?:million|mio)\b/i, 1e6],
  [/\dM\b/, 1e6],
  // "m" only means a million beside a currency: "1.8m" is a length, and "45 mn" are minutes.
  [new RegExp(`${CURRENCY}\\s*[\\d.,]+\\s*[mM]n?\\b|\\d\\s*[mM]n?\\s*${CURRENCY}`, 'u'), 1e6],
  // "500Kč" are crowns.
  [/\d\s*(?:thousand|tsd)\b|\dk\b(?!č)/i, 1e3],
]

const simplify = (text) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replaceAll('￥', '¥')
    .replace(/[−–]/g, '-')
    .trim()

/** "1200,50" of "1 200,50 €". An empty text where there are several figures, or none. */
export function findFigure(text) {
  const found = simplify(text)
    // The digit of a unit such as "m2" is no figure.
    .replace(/\b[a-z]{1,2}[23]\b/i, '')
    .match(/(?:(?<!\p{L})[.,])?\d[\d.,'’\s]*/gu)
  return found?.length === 1 ? found[0].replace(/['’\s]|[.,]+\s*$/g, '') : ''
}

/** Brackets around a figure and its unit, with no more than a currency beside them. */
const IN_BRACKETS = /^(?:[A-Z]{3}\b|[^\p{L}\d])*\(.*\)(?:[A-Z]{3}\b|[^\p{L}\d])*$/u

const HAS_CURRENCY = new RegExp(`${CURRENCY}\\s*\\d`, 'u')

/**
 * Whether nobody adds a text up: "Nord", "2025/26", "31.1.2026", names with a small number, such as "Filiale 3" and "1月", and
 * with a year, such as "Q1 2026". "Max 2000" is an amount.
 */
export const isName = (text) =>
  (!findFigure(text) && !/\d:\d/.test(text)) ||
  LIKE_DAY.test(text) ||
  (/\p{L}\s?\d{1,2}$|^\d{1,2}月|^\p{L}+\d?\s20(?!00)\d\d$/u.test(text) && !HAS_CURRENCY.test(text))

/**
 * "-CHF 12.50", "-R 12,50", "CHF-12.50" and "12,50- EUR", but not "A-12", "Menu - CHF 12" and "12 kr.-". Some people join a
 * price to its currency by a hyphen: "Rs-15,000", "400-€".
 */
const HAS_MINUS = new RegExp(
  `(?:^-\\s*|\\s-)${CURRENCY}\\s*\\d|^-\\p{Lu}\\p{L}?\\s*\\d|${CURRENCY}(?<!Rs|INR|PKR|BDT|[Ee]uro)-\\s*\\d|[.,]\\d\\d-\\s*${CURRENCY}$|\\d\\s*${CURRENCY}(?<!\\.)-$`,
  'u',
)

/** Banks write what was taken from an account as "120,00 S" (Soll) or "120.00 DR" (debit). */
const IS_DEBIT = /[.,]\d\d\s*(?:S|DR|Dr)\.?$/

/** "1.200,50 €", "(300)", "300-", "1.2万" and "12 %" as people write them. `decimal`: what stands before the decimals of "2.000". */
export function toNumber(value, decimal) {
  if (value === null || typeof value === 'number') return value
  const text = simplify(String(value))
  const figure = findFigure(text)
  if (!figure) return null
  if (decimal === 'both' || (!decimal && isInDoubt(withoutPercent(text))))
    throw new Refusal(
      `"${value}" can mean thousands or decimals, and its column does not say which. Write num(…, '.') if a point stands before the decimals, num(…, ',') if a comma does`,
    )
  const sign = figure.match(/[.,]/g)?.at(-1)
  const isOnce = figure.indexOf(sign) === figure.lastIndexOf(sign)
  const hasDecimals = isInDoubt(figure) ? sign === decimal : sign && (isOnce || !/[.,]\d{3}$/.test(figure))
  const parts = figure.split(/[.,]/)
  const decimals = hasDecimals ? parts.pop() : ''
  const isNegative = [/(?:^|[\s€$£¥])-\s*[€$£¥]?\s*[.,]?\d|\d\s*-$/, HAS_MINUS, IN_BRACKETS, IS_DEBIT].some(
    (sign) => sign.test(text),
  )
  const factor = FACTORS.find(([mark]) => mark.test(text))?.[1] ?? 1
  const number = Number(`${parts.join('')}.${decimals}`) * (isNegative ? -factor : factor)
  return /\d\s*%/.test(text) ? number / 100 : number
}

/** Dates as people type them in columns, such as "31.1.2026". */
export const LIKE_DAY = /^\d{1,4}([./-])\d{1,2}\1\d{1,4}\b/

/**
 * "31.1.2026" and "31/1/2026" as "2026-01-31"; with "mdy" the month stands first. A year of two digits is at most ten years ahead:
 * contracts run until "35", and who was born in "99" is alive.
 */
function toDay(value, order = 'dmy') {
  if (value === null) return null
  const text = String(value)
  // The figures of "10:15" and "10h15" are no part of a date that follows, nor of one with its month in words.
  const date = LIKE_DAY.test(text)
    ? text
    : text.replace(/(?<![\d:])\d{1,2}(?:\s?[:h]\s?\d{2})+(?![\d:])/g, '')
  const parts = /(\d{1,4})\D+(\d{1,2})\D+(\d{1,4})/.exec(date)?.slice(1).map(Number)
  if (!parts) return null
  const [one, two, three] = parts
  const [year, month, day] =
    one > 31 ? [one, two, three] : order === 'mdy' ? [three, one, two] : [three, two, one]
  if (month < 1 || month > 12 || day < 1 || day > 31) return null
  const latest = new Date().getFullYear() + 10
  const full = year < 100 ? latest - ((latest - year) % 100) : year
  return `${full}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`
}
