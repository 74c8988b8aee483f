/** Answers a question in SQL about tables in files. */
import { extname, resolve } from 'node:path'
import { Refusal, readText, run, writeResult } from './shared/command-line.mjs'
import { writeCsv } from './shared/csv.mjs'
import { loadTables } from './tables.mjs'

const USAGE = `Usage: node query.mjs QUESTION.sql FILE.xlsx or FILE.csv …      or the SQL itself in quotes
  [--out RESULT.csv]   all rows into a file; here are the first 100
  [--heads 3]          the row with the headings, as for describe.mjs`

const SHOWN = 100
const SHOWN_OF_FILE = 20

run(
  USAGE,
  {
    names: ['QUESTION.sql', 'FILE'],
    most: Number.POSITIVE_INFINITY,
    options: { out: { type: 'string' }, heads: { type: 'string' } },
  },
  async ({ out, heads, replace }, [question, ...paths]) => {
    const sql = extname(question).toLowerCase() === '.sql' ? await readText(question) : question
    const { database, tables } = await loadTables(paths, heads && Number(heads))
    const [names, rows] = ask(database, sql, tables)
    if (out) {
      await writeResult(resolve(out), `\uFEFF${writeCsv([names, ...rows])}`, replace)
      console.log(`Written: ${resolve(out)} (${rows.length} rows)`)
    }
    const line = (cells) => `| ${cells.map(show).join(' | ')} |`
    const shown = rows.slice(0, out ? SHOWN_OF_FILE : SHOWN)
    console.log([line(names), `|${' --- |'.repeat(names.length)}`, ...shown.map(line)].join('\n'))
    if (rows.length > shown.length)
      console.log(
        `\nThese are the first ${shown.length} of ${rows.length} rows${out ? '.' : ': ask for fewer, or for all of them with --out.'}`,
      )
    for (const line of new Set(findMixed(sql, tables))) console.log(`\n${line}`)
  },
)

const COMPARED =
  /(?<one>[\p{L}\p{N}_]+)"?\s*(?:=|\b(?:not\s+)?in\s*\(\s*select\b(?:\s+distinct\b)?)\s*(?:[\p{L}\p{N}_"]+\.)?"?(?<other>[\p{L}\p{N}_]+)|\busing\s*\(\s*(?<both>[\p{L}\p{N}_]+)/giu

/** Columns with zeros in front that a question compares with columns of numbers. */
function findMixed(sql, tables) {
  const columns = tables.flatMap(({ name, columns }) =>
    columns.map((column) => ({ ...column, place: `${name}.${column.name}` })),
  )
  return [...sql.toLowerCase().matchAll(COMPARED)].flatMap(({ groups: { one, other, both } }) => {
    const compared = columns.filter(({ name }) => [one, other, both].includes(name))
    const [codes, numbers] = [
      compared.find(({ code }) => code),
      compared.find(({ type }) => /REAL|NUMERIC/.test(type)),
    ]
    return codes && numbers
      ? `${codes.place} holds codes and ${numbers.place} numbers: "${codes.code}" was taken for ${Number(codes.code)}.`
      : []
  })
}

function ask(database, sql, tables) {
  try {
    const statement = database.prepare(sql)
    statement.setReturnArrays(true)
    return [statement.columns().map(({ name }) => name), statement.all()]
  } catch (error) {
    const known = tables.map(
      ({ name, columns }) => `${name} (${columns.map((column) => column.name).join(', ')})`,
    )
    throw new Refusal(`${error.message}. The tables are:\n${known.join('\n')}`)
  }
}

function show(value) {
  if (value === null) return ''
  // What is added up has a tail, as 0.1 + 0.2 has. Whole numbers are exact: those of articles have 13 digits.
  const hasTail = typeof value === 'number' && !Number.isInteger(value)
  const text = String(hasTail ? Number(value.toPrecision(12)) : value)
  return text.replace(/\s*\n\s*/g, ' ').replaceAll('|', '\\|')
}
