/** Says which tables and columns files have, what stands in them, and what is odd about it. */
import { run } from './shared/command-line.mjs'
import { findFigure, isName, LIKE_DAY, loadTables } from './tables.mjs'

const USAGE = `Usage: node describe.mjs FILE.xlsx or FILE.csv …
  [--heads 3]   the row with the headings, if the wrong one is taken; 0 if there are none`

const TAKEN = { names: ['FILE'], most: Number.POSITIVE_INFINITY, options: { heads: { type: 'string' } } }

const MOST_TOTALS = 500

const TOTAL =
  /(?<!\p{L})(?:total g(?:[eé]n[eé]|e)ral|(?:grand |sub[ -]?|sous-)?totals?|(?:zwischen|gesamt)?summe|gesamt)(?!\p{L})|(?:(?<!\p{L})(?:gesamt)?ergebnis|(?:本[月年])?(?:合计|总计|小计|累计|汇总))(?=\s*[:：]?\s*$)/giu

run(USAGE, TAKEN, async ({ heads }, paths) => {
  const { tables } = await loadTables(paths, heads && Number(heads))
  for (const { name, path, sheet, columns, values, headRow } of tables) {
    const heads = headRow ? `headings in row ${headRow}` : 'no headings'
    console.log(`## ${name}: ${values.length} rows, from "${path}", sheet "${sheet}", ${heads}\n`)
    console.log(
      '| Column | Heading | Holds | Missing | Different | Examples |\n| --- | --- | --- | --- | --- | --- |',
    )
    for (const [index, column] of columns.entries()) {
      const [holds, missing, ...more] = describe(
        values.map((row) => row[index + 1]),
        column,
      )
      const what = column.unknown ? `formulas without results (${column.unknown})` : holds
      const cells = [column.name, column.title, what, missing, ...more]
      console.log(
        `| ${cells.map((cell) => String(cell).replace(/\s+/g, ' ').replaceAll('|', '\\|')).join(' | ')} |`,
      )
    }
    if (columns.some(({ unknown }) => unknown)) {
      console.log(
        '\nThe program that wrote this file has not calculated its formulas, so their cells are empty here. The skill "spreadsheets" does it: run its edit.mjs with changes that are only {}, and ask the new file.',
      )
    }
    const { true: sums = [], false: others = [] } = Object.groupBy(findTotals(values), ({ hasGap }) => hasGap)
    tellTotals('with an empty cell before the amount', sums)
    tellTotals('with no empty cell before the amount', others)
    const rows = new Set(values.map((row) => JSON.stringify(row.slice(1))))
    console.log(
      rows.size < values.length
        ? `\nThere more than once, counted without the first: ${values.length - rows.size} rows.\n`
        : '',
    )
  }
})

function tellTotals(what, totals) {
  if (!totals.length) return
  const { row, text } = totals.at(-1)
  const numbers = totals.slice(0, MOST_TOTALS).map((total) => total.row)
  const more = totals.length > MOST_TOTALS ? ', and the others by their words' : ''
  console.log(
    `\nRows that look like totals, ${what}: ${totals.length}, such as row ${row}, "${text}". If they add up others, leave them out with WHERE row_number NOT IN (${numbers.join(', ')})${more}.`,
  )
}

function describe(all, { isInDoubt, code }) {
  const values = all.filter((value) => value !== null)
  const different = [...new Set(values)]
  const numbers = values.filter((value) => typeof value === 'number')
  const days = values.filter((value) => typeof value === 'string' && /^\d{4}-\d\d-\d\d/.test(value))
  const texts = values.filter((value) => typeof value === 'string')
  const likeDays = texts.filter((text) => !days.includes(text) && LIKE_DAY.test(text))
  const likeNumbers = texts.filter((text) => /^[\s\d.,()%€$£¥￥元万亿+−-]+$/.test(text) && findFigure(text))
  const between = (list) => {
    let [least, most] = [list[0], list[0]]
    for (const value of list) {
      if (value < least) least = value
      if (value > most) most = value
    }
    return `${least} to ${most}`
  }
  const kinds = []
  if (numbers.length)
    kinds.push(`numbers, ${between(numbers)}${values.length > numbers.length ? ` (${numbers.length})` : ''}`)
  if (days.length) kinds.push(`dates, ${between(days)}`)
  if (texts.length > days.length)
    kinds.push(`texts${numbers.length ? ` (${texts.length - days.length})` : ''}`)
  if (code) kinds.push(`among them codes such as ${code}`)
  else if (likeDays.length > texts.length / 2) kinds.push(`that look like dates: use ${nameOrder(likeDays)}`)
  else if (likeNumbers.length > texts.length / 2 && !days.length) {
    kinds.push(
      isInDoubt
        ? `such as "2.000", which is 2 or 2000: find out, then use num(…, '.') or num(…, ',')`
        : 'that look like numbers: use num(…)',
    )
  }
  const examples = different
    .slice(0, 4)
    .map((value) => String(value).slice(0, 40))
    .join(', ')
  return [kinds.join('; ') || 'nothing', all.length - values.length || '', different.length, examples]
}

/** In which order the figures of dates stand, a day above 12 tells. One slip of the pen decides nothing. */
function nameOrder(days) {
  const places = days.map((text) => text.split(/\D/).findIndex((part) => part > 12))
  const [first, second] = [0, 1].map((place) => places.filter((each) => each === place).length)
  if (second > first) return "day(…, 'mdy')"
  const isOpen = !first && days.some((text) => /[/-]/.test(text))
  return isOpen ? "day(…), or day(…, 'mdy') if the month stands first: find out" : 'day(…)'
}

/** A longer text is no total, and one that has the word a thousand times would fill the memory. */
const LONGEST_TOTAL = 200

/**
 * Rows with a text such as "Total", or "Total North" where "North" is a cell as well. Only names from such texts are looked
 * for: all cells of a long table would not fit into a set. `hasGap`: a cell before the first amount is empty, as beside most
 * sums.
 */
function findTotals(values) {
  const found = values.flatMap(([row, ...cells]) =>
    cells.flatMap((text) => {
      if (typeof text !== 'string' || text.length >= LONGEST_TOTAL) return []
      // A customer may be called "Total Tools", and his subtotal "Total Tools Total".
      return Array.from(text.matchAll(TOTAL), ({ 0: word, index }) => {
        const name = text.slice(0, index) + text.slice(index + word.length)
        return { row, text, name: name.replace(/[:：]/, '').trim(), hasGap: hasGap(cells, text) }
      })
    }),
  )
  const names = new Set(found.map(({ name }) => name))
  const known = new Set([''])
  for (const [, ...cells] of values) {
    for (const cell of cells.map((each) => String(each ?? '').trim())) if (names.has(cell)) known.add(cell)
  }
  return found
    .filter(({ name }) => known.has(name))
    .filter(({ row }, index, all) => row !== all[index - 1]?.row)
}

/** `total` is no amount, also where it is "2025 Total". */
function hasGap(cells, total) {
  const isAmount = (value) => typeof value === 'number' || !isName(value)
  const first = cells.findIndex((value) => value !== null && value !== total && isAmount(value))
  return cells.slice(0, Math.max(0, first)).includes(null)
}
