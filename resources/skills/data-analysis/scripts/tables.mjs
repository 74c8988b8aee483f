/** Tables from files, in a database that lasts as long as the script. */
import { basename, extname } from 'node:path'
import { Refusal } from './shared/command-line.mjs'
import { openTable } from './shared/workbook.mjs'

/** Node says with each use that its database may still change. That is no news for an agent. */
async function openDatabase() {
  const { emitWarning } = process
  process.emitWarning = () => undefined
  const { DatabaseSync } = await import('node:sqlite')
  process.emitWarning = emitWarning
  return new DatabaseSync(':memory:')
}

/** `heads`: the row of the headings, where it is not found by itself. */
export async function loadTables(paths, heads) {
  const database = await openDatabase()
  database.function('num', { deterministic: true, varargs: true }, toNumber)
  database.function('day', { deterministic: true, varargs: true }, toDay)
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
    }
  }
  if (!tables.length) throw new Refusal('There are no rows in these files.')
  return { database, tables }
}

/** Above the headings stand titles and remarks, which do not fill the width. */
function readTable(sheet, heads) {
  const rows = []
  for (const { row, cells } of sheet.rows()) if (cells.size) rows.push({ row, cells })
  if (!rows.length) return undefined
  const widest = Math.max(...rows.slice(0, 50).map(({ cells }) => cells.size))
  const found = heads
    ? rows.findIndex(({ row }) => row === heads)
    : rows.findIndex(({ cells }) => cells.size >= widest * 0.6)
  if (found < 0) throw new Refusal(`"${sheet.name}" has nothing in row ${heads}.`)
  const last = rows.slice(found).reduce((most, { cells }) => Math.max(most, ...cells.keys()), 1)
  const columns = []
  for (let column = 1; column <= last; column += 1) {
    const title = rows[found].cells.get(column)?.value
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
  return { columns, values, headRow: rows[found].row }
}

/** No spreadsheet program lets more letters into a cell. */
const LONGEST_TEXT = 32_767

function toValue(value) {
  if (value === undefined || value === '') return null
  if (typeof value === 'string') return value.slice(0, LONGEST_TEXT)
  return typeof value === 'boolean' ? Number(value) : value
}

const quote = (name) => `"${name.replaceAll('"', '""')}"`

function fill(database, name, { columns, values }) {
  database.exec(
    `CREATE TABLE ${quote(name)} (${['row_number', ...columns.map((column) => column.name)].map(quote).join(', ')})`,
  )
  const insert = database.prepare(
    `INSERT INTO ${quote(name)} VALUES (${Array(columns.length + 1)
      .fill('?')
      .join(', ')})`,
  )
  database.exec('BEGIN')
  for (const row of values) insert.run(...row)
  database.exec('COMMIT')
}

/** "Unit price (€)" is unit_price: names that need no quotes. */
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

const FACTORS = [
  [/\d\s*亿/, 1e8],
  [/\d\s*万/, 1e4],
  [/\d\s*(?:billion|bn|mrd|milliarden?)\b/i, 1e9],
  [/\d\s*(?:million|mio|mn)\b/i, 1e6],
  // "1.8m" alone is a length.
  [/\dM\b|[€$£]\s*[\d.,]+m\b|\dm\s*[€$£]/, 1e6],
  [/\d\s*(?:thousand|tsd)\b|\dk\b/i, 1e3],
]

/**
 * "1.200,50 €", "(300)", "300-", "1.2万" and "12 %" as people write them. `sign`: what stands before the decimals, if that is
 * in doubt. A text with several numbers is none.
 */
export function toNumber(value, sign) {
  if (value === null || typeof value === 'number') return value
  const text = String(value)
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[−–]/g, '-')
    // Such as "m2".
    .replace(/\b[a-z]{1,2}[23]\b/i, '')
    .trim()
  const found = text.match(/(?:(?<!\p{L})[.,])?\d[\d.,'’\s]*/gu)
  if (found?.length !== 1) return null
  const plain = found[0].replace(/['’\s]|[.,]+\s*$/g, '')
  const decimal =
    sign ??
    // No thousands begin with 0.
    /^0?([.,])\d+$/.exec(plain)?.[1] ??
    /[.,](\d{1,2}|\d{4,})$/.exec(plain)?.[0][0] ??
    (/^[^.,]*[.,][^.,]*$/.test(plain) && !/[.,]\d{3}$/.test(plain) ? /[.,]/.exec(plain)[0] : undefined)
  const digits = plain.replace(/[.,]/g, (sign, place) =>
    sign === decimal && place === plain.lastIndexOf(sign) ? '.' : '',
  )
  const isNegative = /(?:^|[\s€$£¥￥])-\s*[€$£¥￥]?\s*\d|\d\s*-$|^[€$£¥]?\s*\([^\p{L}]+\)[^\p{L}]*$/u.test(
    text,
  )
  const factor = FACTORS.find(([mark]) => mark.test(text))?.[1] ?? 1
  return (Number(digits) * (isNegative ? -factor : factor)) / (/\d\s*%/.test(text) ? 100 : 1)
}

/** "31.1.2026" and "31/1/2026" as "2026-01-31"; with "mdy" the month stands first. */
function toDay(value, order = 'dmy') {
  if (value === null) return null
  const parts = /(\d{1,4})\D+(\d{1,2})\D+(\d{1,4})/.exec(String(value))?.slice(1).map(Number)
  if (!parts) return null
  const [one, two, three] = parts
  const [year, month, day] =
    one > 31 ? [one, two, three] : order === 'mdy' ? [three, one, two] : [three, two, one]
  if (month < 1 || month > 12 || day < 1 || day > 31) return null
  // As spreadsheet programs read it: most who are born in "99" are alive.
  const full = year < 30 ? 2000 + year : year < 100 ? 1900 + year : year
  return `${full}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`
}
