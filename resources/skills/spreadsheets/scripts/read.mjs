/** Shows what stands in a workbook or CSV file. */
import { resolve } from 'node:path'
import { parseCell, toLetters } from './shared/cells.mjs'
import { Refusal, run, writeResult } from './shared/command-line.mjs'
import { writeCsv } from './shared/csv.mjs'
import { toShown } from './shared/formula.mjs'
import { openTable, writeValue } from './shared/workbook.mjs'
import { textOf } from './shared/xml.mjs'

const USAGE = `Usage: node read.mjs FILE.xlsx                       every sheet: its size and first rows
  [--sheet "NAME"] [--range B2:F40]   one sheet, up to 200 rows, or exactly this part of it
  [--formulas]                        formulas in place of their results
  [--out DATA.csv]                    one whole sheet as CSV`

const FIRST_ROWS = 12
const MOST_ROWS = 200

run(
  USAGE,
  {
    names: ['FILE'],
    options: {
      sheet: { type: 'string' },
      range: { type: 'string' },
      formulas: { type: 'boolean' },
      out: { type: 'string' },
    },
  },
  async (options, [path]) => {
    const sheets = await openTable(path)
    const chosen = options.sheet
      ? sheets.filter(({ name }) => name.toLowerCase() === options.sheet.toLowerCase())
      : sheets
    if (!chosen.length)
      throw new Refusal(
        `There is no sheet "${options.sheet}". The file has: ${sheets.map(({ name }) => name).join(', ')}.`,
      )
    const area = options.range && readArea(options.range)
    // With `--range` or `--out` but no `--sheet`, the first sheet of the file is taken.
    const isOne = options.sheet || options.range || options.out
    if (options.out) {
      // `--range` and `--formulas` hold for the CSV too, but no limit of rows does.
      const rows = [...collect(chosen[0], { area, most: Number.POSITIVE_INFINITY, ...options }).rows.values()]
      const out = resolve(options.out)
      // The mark U+FEFF in front lets Excel read the file as UTF-8; without it, letters such as
      // "é" may come out wrong.
      await writeResult(out, `\uFEFF${writeCsv(rows)}`, options.replace)
      return console.log(`Written: ${out} (${rows.length} rows of "${chosen[0].name}")`)
    }
    for (const sheet of isOne ? chosen.slice(0, 1) : chosen) {
      const most = area ? 2000 : isOne ? MOST_ROWS : FIRST_ROWS
      print(sheet, collect(sheet, { area, most, ...options }))
      if (!area) printOthers(sheet.others(), most)
    }
  },
)

/**
 * "B2:F40" becomes left 2, top 2, right 6, bottom 40. A single "B2" is its own end, so it gives an
 * area of one cell.
 */
function readArea(text) {
  const [first, last = first] = text.split(':').map(parseCell)
  if (!first || !last) throw new Refusal(`"${text}" is no range. Write for example B2:F40.`)
  return { left: first.column, top: first.row, right: last.column, bottom: last.row }
}

/**
 * Keys of `rows` are the row numbers of the sheet, with gaps where a row has no cells in the area.
 * `width` and `last` go on counting after `most` rows are kept, since `print` needs `last` to tell
 * that more follows.
 */
function collect(sheet, { area, most, formulas }) {
  const rows = new Map()
  let [width, last] = [0, 0]
  const {
    left = 1,
    top = 1,
    right = Number.POSITIVE_INFINITY,
    bottom = Number.POSITIVE_INFINITY,
  } = area ?? {}
  for (const { row, cells } of sheet.rows()) {
    const found = [...cells].filter(([column]) => column >= left && column <= right)
    if (!found.length || row < top || row > bottom) continue
    last = row
    for (const [column] of found) width = Math.max(width, column - left + 1)
    if (rows.size >= most) continue
    const line = []
    for (const [column, cell] of found) line[column - left] = show(cell, formulas)
    // Skipped columns leave holes in `line`: with left 2, cells in B and D fill 0 and 2.
    // `Array.from` visits the hole at 1 as well, which `map` would pass over, and makes it an
    // empty text.
    rows.set(
      row,
      Array.from(line, (text) => text ?? ''),
    )
  }
  return { rows, width, last, left }
}

function show({ value, formula, isUnknown }, wantsFormulas) {
  // A formula without a known result is shown even unasked, as there is no value to show. Cells
  // that share a formula may store its text in the first of them only, hence "(as above)".
  if (formula && (wantsFormulas || isUnknown)) return `=${toShown(textOf(formula)) || '(as above)'}`
  return writeValue(value)
}

function printOthers(others, most) {
  if (!others.length) return
  // Of 15 lines with `most` at 12, 12 are shown, then "And 3 more."
  const rest = others.length > most ? [`And ${others.length - most} more.`] : []
  console.log(`Beside the cells:\n${[...others.slice(0, most), ...rest].join('\n')}\n`)
}

function print(sheet, { rows, width, last, left }) {
  console.log(`## ${sheet.name}${sheet.isHidden ? ' (hidden)' : ''}\n`)
  if (!rows.size) return console.log('Nothing stands in its cells.\n')
  const letters = Array.from({ length: width }, (_, index) => toLetters(left + index))
  const line = (cells) => `| ${cells.join(' | ')} |`
  console.log(`${line(['', ...letters])}\n|${' --- |'.repeat(width + 1)}`)
  for (const [row, cells] of rows) {
    // Rows may be shorter than `width` and are filled up. A line break or a bare "|" within a cell
    // would break the Markdown table.
    const texts = Array.from({ length: width }, (_, index) =>
      (cells[index] ?? '').replace(/\r?\n/g, '<br>').replaceAll('|', '\\|'),
    )
    console.log(line([row, ...texts]))
  }
  // `rows` isn't empty here, so `end` is a number. If 200 rows up to row 200 were kept and the
  // last one found is 950, the hint names row 950.
  const end = [...rows.keys()].at(-1)
  console.log(
    end < last ? `\nIt goes on to row ${last}: ask for a --range, or for all of it with --out.\n` : '',
  )
}
