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
    const codes = listCodes(sql, tables)
    if (codes.length)
      console.log(
        `\nThese columns hold codes as texts: ${codes.join(', ')}. Within CAST, trim, EXCEPT and INTERSECT they equal no number of another table: compare with = or IN.`,
      )
  },
)

/**
 * Columns with codes such as "0815" hold texts. "=" and IN find them among the numbers of another table as well; CAST, trim,
 * EXCEPT and INTERSECT don't, and nobody would see it from the answer.
 */
function listCodes(sql, tables) {
  if (tables.length < 2 || !/\b(?:cast|trim|except|intersect)\b/i.test(sql)) return []
  const isNamed = ({ code, name }) => code && sql.toLowerCase().includes(name.toLowerCase())
  return tables.flatMap(({ name: table, columns }) =>
    columns.filter(isNamed).map(({ code, name }) => `${table}.${name} ("${code}")`),
  )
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
  // Sums may end in stray digits, as 0.1 + 0.2 does, and are rounded. Whole numbers are exact: those of articles have 13
  // digits.
  const hasTail = typeof value === 'number' && !Number.isInteger(value)
  const text = String(hasTail ? Number(value.toPrecision(12)) : value)
  return text.replace(/\s*\n\s*/g, ' ').replaceAll('|', '\\|')
}
