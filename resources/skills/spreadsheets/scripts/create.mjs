/** Makes an Excel workbook of tables in a JSON file, or of a CSV file. */
import { basename, extname } from 'node:path'
import { readDate, toLetters } from './shared/cells.mjs'
import {
  needOutput,
  Refusal,
  readJson,
  readText,
  refuseToReplace,
  run,
  writeResult,
} from './shared/command-line.mjs'
import { findDecimals, guessSeparator, parseCsv, readFigure, readUnit } from './shared/csv.mjs'
import { tellResults } from './tell-results.mjs'
import { createWriter, newWorkbook } from './workbook-writer.mjs'

const USAGE = `Usage: node create.mjs TABLES.json --out NEW.xlsx
       node create.mjs DATA.csv --out NEW.xlsx
  TABLES.json: { "sheets": [{ "name": "Costs", "columns": ["Item", { "title": "Price", "format": "money", "total": "sum" }], "rows": [["Paper", 12.5]] }] }`

run(
  USAGE,
  { names: ['TABLES.json or DATA.csv'], options: { out: { type: 'string' } } },
  async (options, [source]) => {
    const out = needOutput(options.out, 'Costs.xlsx')
    refuseToReplace(out, options.replace)
    const isJson = extname(source).toLowerCase() === '.json'
    const sheets = isJson ? (await readJson(source)).sheets : [toSheet(source, await readText(source))]
    if (!Array.isArray(sheets) || !sheets.length)
      throw new Refusal(`${source} has no list "sheets".\n${USAGE}`)
    const office = newWorkbook()
    const writer = createWriter(office)
    for (const sheet of sheets) writer.addSheet(sheet)
    const results = writer.finish()
    await writeResult(out, office.toBytes(), options.replace)
    console.log(`Written: ${out} (${writer.sheetNames().join(', ')})`)
    tellResults(results)
  },
)

/** A column is one of numbers when all that stands in it are numbers: half of them as texts could not be added up. */
function toSheet(source, text) {
  const separator = guessSeparator(text)
  const lines = parseCsv(text, separator)
  // Titles and remarks may stand above the headings, and fill fewer columns. They stay, and say nothing of the columns.
  const widths = lines.slice(0, 50).map((line) => line.filter(Boolean).length)
  const start = Math.max(
    0,
    widths.findIndex((width) => width >= Math.max(...widths) * 0.6),
  )
  const written = lines.slice(start + 1)
  const width = lines.reduce((most, line) => Math.max(most, line.length), 0)
  const columns = Array.from({ length: width }, (_, column) => column)
  const units = columns.map((column) => findUnit(written.map((row) => row[column] ?? '')))
  const rows = written.map((row) => row.map((text, column) => (units[column] ? readUnit(text).figure : text)))
  const decimalOf = findDecimals(rows, separator)
  const isMoney = (column) => units[column] && units[column].format !== 'percent'
  // Whether "12.000 €" is twelve thousand: its column has no comma, and files with ";" are made where a point stands between
  // thousands.
  const isWhole = (column) =>
    separator === ';' && isMoney(column) && !rows.some((row) => /,/.test(row[column]))
  const decimals = columns.map(
    (column) => decimalOf(column, isMoney(column)) ?? (isWhole(column) ? ',' : undefined),
  )
  const unread = columns.map((column) =>
    rows.map((row) => row[column]).filter((text) => text && readFigure(text, decimals[column]) === undefined),
  )
  const formats = columns.map((column) =>
    unread[column].length ? (findDays(written, column) ?? 'text') : units[column]?.format,
  )
  const canBeNumber = (text) => ['.', ','].some((decimal) => readFigure(text, decimal) !== undefined)
  const unsure = columns.flatMap((column) => {
    const isOfFigures = rows.every((row) => !row[column] || canBeNumber(row[column]))
    return unread[column].length && isOfFigures ? `"${unread[column][0]}" in ${toLetters(column + 1)}` : []
  })
  if (unsure.length) {
    console.log(
      `These columns are left as texts, since it is not sure which numbers stand there: ${unsure.join(', ')}. Ask the user, and write them into a JSON file.`,
    )
  }
  const toValue = (text, column) => {
    if (text === '') return null
    if (unread[column].length) return toCell(text)
    const figure = units[column] ? readUnit(text).figure : text
    return readFigure(figure, decimals[column]) / (units[column]?.format === 'percent' ? 100 : 1)
  }
  const toHead = (text, column, line) => {
    if (text === '') return null
    const value = readFigure(text, decimals[column])
    const look = { bold: line === lines[start], format: value === undefined ? 'text' : undefined }
    return { value: value ?? text, ...look }
  }
  return {
    name:
      basename(source, extname(source))
        .replace(/[\\/?*[\]:']/g, ' ')
        .slice(0, 31)
        .trim() || 'Data',
    columns: columns.map((column) => ({
      ...(!start && { title: lines[0][column] ?? '' }),
      format: formats[column],
    })),
    rows: [
      ...(start ? lines.slice(0, start + 1).map((line) => line.map(toHead)) : []),
      ...written.map((row) => row.map(toValue)),
    ].filter((row) => row.some((cell) => cell !== null)),
  }
}

/** The format in which a column writes its days, if it holds nothing else. */
function findDays(rows, column) {
  const cells = rows.flatMap((row) => (row[column] ? [toCell(row[column])] : []))
  return cells.every(({ format }) => format) ? cells[0]?.format : undefined
}

/** The unit that all amounts of a column have: different ones cannot be added up. */
function findUnit(texts) {
  const [first, ...others] = texts.filter(Boolean).map(readUnit)
  const { before, after } = first ?? {}
  if (!before === !after || others.some((each) => each.before !== before || each.after !== after))
    return undefined
  return { format: after === '%' ? 'percent' : before ? `"${before}"#,##0.00` : `#,##0.00 "${after}"` }
}

/** Days that can be read in one way only; with "/" behind the day, half of the world has the month first. */
const DAYS = [
  [/^(?<year>\d{4})-(?<month>\d\d)-(?<day>\d\d)$/, 'date'],
  [/^(?<day>\d{1,2})\.(?<month>\d{1,2})\.(?<year>\d{4})$/, 'dd.mm.yyyy'],
  [/^(?<year>\d{4})\/(?<month>\d{1,2})\/(?<day>\d{1,2})$/, 'yyyy/m/d'],
  [/^(?<year>\d{4})年(?<month>\d{1,2})月(?<day>\d{1,2})日$/, 'yyyy"年"m"月"d"日"'],
]

/**
 * Answers a day with its format, or the text itself. Columns with texts have the format "text", so that what a file from
 * elsewhere says is never a formula.
 */
function toCell(text) {
  for (const [pattern, format] of DAYS) {
    const { year, month, day } = pattern.exec(text.trim())?.groups ?? {}
    const value = year && `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
    if (value && readDate(value) !== undefined) return { value, format }
  }
  return readDate(text) === undefined ? text : { value: text, format: 'datetime' }
}
