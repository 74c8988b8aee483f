/** How wide columns must be for what is shown in them: a number without room there becomes "###". */
import { parseCell } from './shared/cells.mjs'
import { countWidth } from './shared/text-width.mjs'
import { find, findAll, get, isNamed } from './shared/xml.mjs'

const [LEAST, MOST] = [6, 60]
/** Added to the width of a text, for the space at both sides and for letters that are wider than a digit. */
const MARGIN = 3
const MEASURED_ROWS = 1000

/** `read` answers the `text` that is stored in a cell and, for a number, the `format` in which it is shown. */
export function measureColumns(rows, read) {
  const widths = new Map()
  // Of long sheets, the first rows are measured, and the last ones too, since totals are the largest numbers.
  const measured = rows.length > MEASURED_ROWS ? [...rows.slice(0, MEASURED_ROWS), ...rows.slice(-5)] : rows
  for (const cell of measured.flatMap((row) => findAll(row, 'c'))) {
    const { column } = parseCell(get(cell, 'r'))
    const width = Math.min(MOST, Math.max(LEAST, MARGIN + countShown(read(cell))))
    widths.set(column, Math.max(width, widths.get(column) ?? 0))
  }
  return widths
}

/**
 * Widens columns of an existing sheet for figures that have grown. Texts may flow over their column's edge or be cut off on
 * purpose, and don't count.
 */
export function widenColumns(root, cells, read) {
  for (const cell of cells) {
    const shown = read(cell)
    if (shown.format) widen(root, parseCell(get(cell, 'r')).column, countShown(shown) + 1.5)
  }
}

function widen(root, column, width) {
  const [min, max] = [String(column), String(column)]
  const made = { name: 'col', attributes: { min, max, width: String(width), customWidth: '1' }, children: [] }
  let list = find(root, 'cols')
  const known = findAll(list, 'col').find(
    (each) => Number(get(each, 'min')) <= column && column <= Number(get(each, 'max')),
  )
  const usual = get(find(root, 'sheetFormatPr'), 'defaultColWidth') ?? 9.14
  if (['1', 'true'].includes(get(known, 'hidden')) || Number(get(known, 'width') ?? usual) >= width) return
  if (!list) {
    list = { name: 'cols', attributes: {}, children: [] }
    root.children.splice(
      root.children.findIndex((child) => isNamed(child, 'sheetData')),
      0,
      list,
    )
  }
  // One `col` entry may stand for many columns. It is split around the column that is changed.
  const part = (from, to) =>
    from <= to ? [{ ...known, attributes: { ...known.attributes, min: String(from), max: String(to) } }] : []
  const around = known
    ? [part(Number(get(known, 'min')), column - 1), part(column + 1, Number(get(known, 'max')))]
    : [[], []]
  const own = { ...made, attributes: { ...known?.attributes, ...made.attributes } }
  list.children = [
    ...list.children.filter((each) => each !== known),
    ...around[0],
    own,
    ...around[1],
  ].toSorted((one, other) => Number(get(one, 'min')) - Number(get(other, 'min')))
}

function countShown({ text, format }) {
  if (!format || format === '@' || text === '') return Math.max(...text.split('\n').map(countWidth))
  const code = format.split(';')[0].replace(/\[[^\]]*\]|["\\]/g, '')
  if (/[ymdhs]/i.test(code)) return code.length
  const [figures = '', decimals = ''] = /[#0,]+(?:\.([#0]+))?/.exec(code) ?? []
  const value = Math.abs(Number(text)) * (code.includes('%') ? 100 : 1)
  const whole = value.toFixed(decimals.length)
  const commas = figures.includes(',') ? Math.floor((whole.split('.')[0].length - 1) / 3) : 0
  return whole.length + commas + (Number(text) < 0 ? 1 : 0) + countWidth(code) - figures.length
}
