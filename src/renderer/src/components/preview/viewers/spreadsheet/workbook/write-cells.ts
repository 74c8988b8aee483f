/** Writes values into the cells of a sheet and leaves everything else of it as it stands, byte by byte. */

import { moveFormula } from '../../../../../../../../resources/skills-shared/references.mjs'
import { type CellPlace, cellName, readCellName } from './cell-name.ts'
import { type CellValues, plainValue, refuseFormulaOfMany } from './cell-values.ts'
import { columnStylesOf } from './read-xlsx.ts'
import { cellsOf } from './sheet-cells.ts'
import type { Styles } from './styles.ts'
import type { ChangedSheet } from './workbook-request.ts'
import { attribute, decodeXml, encodeCellText, encodeXml, prefixOf, tagsOf, withoutAttribute } from './xml.ts'

/**
 * Group 1 holds the attributes and group 2 the content, which is undefined for a self-closing
 * element. The lookahead keeps a search for `c` from stopping at `cols`. Content ends at the first
 * closing tag of that name, so this suits only elements that never nest in themselves.
 */
export const elements = (name: string) =>
  new RegExp(`<${name}(?=[\\s/>])([^>]*?)(?:/>|>([\\s\\S]*?)</${name}>)`, 'g')

/** Rows behind `patternRow` are new, and their cells look like those of that one. */
export function writeCells(
  sheet: string,
  { values, patternRow }: Pick<ChangedSheet, 'values' | 'patternRow'>,
  styles: Styles,
): string {
  const prefix = prefixOf(sheet, 'worksheet')
  // Runs before anything is written: one changed cell inside the area of an array formula or data
  // table refuses the whole request.
  for (const area of formulasOfMany(sheet)) {
    const [row] =
      [...values].find(([row, cells]) => [...cells.keys()].some((column) => isIn(area, row, column))) ?? []
    if (row !== undefined) throw refuseFormulaOfMany(row)
  }
  // Shared formulas must be spelled out before the merge, because the merge overwrites the cell
  // that holds their text.
  const { before, rows, after } = splitSheet(
    unshareFormulas(sheet, ({ row, column }) => values.get(row)?.has(column) ?? false),
  )
  const findStyle = createStyleFinder(sheet, values, patternRow)
  const written = mergeElements(rows, elements(`${prefix}row`), readRow, values, (row, cells, found) => {
    // Indexes count from 0 but `r` from 1, so a new row with index 4 gets `r="5"`. A self-closing
    // row has no content and starts out empty.
    const [, tag = ` r="${row + 1}"`, content = ''] = found ?? []
    const merged = mergeElements(
      content,
      elements(`${prefix}c`),
      (cell) => readCellName(attribute(cell, 'r') ?? '')?.column,
      cells,
      (column, value, cell) => {
        const own = findStyle(row, column, cell?.[1])
        // A value given as an object brings a number format, which is laid over the style the cell
        // would have had, or over style 0 if it had none.
        const style = typeof value === 'object' ? styles.withFormat(Number(own ?? 0), value.format) : own
        return writeCell(prefix, cellName(row, column), plainValue(value), style, cell)
      },
    )
    return `<${prefix}row${widenRow(tag, cells)}>${merged}</${prefix}row>`
  })
  return widen(before, values) + written + after
}

/** The first and the last cell of an area. */
type Area = [CellPlace, CellPlace]

const isIn = ([first, last]: Area, row: number, column: number) =>
  row >= first.row && row <= last.row && column >= first.column && column <= last.column

function formulasOfMany(sheet: string): Area[] {
  if (!/\st="(?:array|dataTable)"/.test(sheet)) return []
  return tagsOf(sheet, 'f').flatMap((tag) => {
    const [first, last] = attribute(tag, 'ref')?.split(':').map(readCellName) ?? []
    // Shared formulas carry a `ref` too, but `unshareFormulas` deals with them. A `ref` of one
    // cell has no second corner and is dropped, so such a cell can be overwritten.
    return first && last && attribute(tag, 't') !== 'shared' ? [[first, last] satisfies Area] : []
  })
}

/**
 * Without a pattern row the default is infinity, so no row lies behind it and the pattern stays
 * unused.
 */
function createStyleFinder(sheet: string, values: CellValues, patternRow = Number.POSITIVE_INFINITY) {
  const pattern = new Map<number, string | undefined>()
  if ([...values.keys()].some((row) => row > patternRow)) {
    for (const { row, column, tag } of cellsOf(sheet)) {
      // A pattern cell without a style is stored as undefined, so that `has` still finds it and
      // the new cell stays unstyled instead of taking the column's style.
      if (row === patternRow) pattern.set(column, attribute(tag, 's'))
    }
  }
  const columns = columnStylesOf(sheet)
  return (row: number, column: number, tag: string | undefined) => {
    // The pattern goes first, even over the style of a cell already there; then comes the cell's
    // own style, and last that of its column.
    if (row > patternRow && pattern.has(column)) return pattern.get(column)
    if (tag !== undefined) return attribute(tag, 's')
    return columns.find(({ first, last }) => first <= column && column <= last)?.style
  }
}

/** `spans` says how far the row goes, and may be left out. */
function widenRow(tag: string, cells: ReadonlyMap<number, unknown>): string {
  const [first = 0, last = 0] = attribute(tag, 'spans')?.split(':').map(Number) ?? []
  // `spans` counts from 1: with `1:3`, column index 2 still fits, while index 3 makes the
  // attribute go. A missing `spans` reads as 0 to 0, which no column fits.
  const isWide = [...cells.keys()].every((column) => first <= column + 1 && column + 1 <= last)
  return isWide ? tag : withoutAttribute(tag, 'spans')
}

const readRow = (tag: string) => {
  const row = attribute(tag, 'r')
  return row ? Number(row) - 1 : undefined
}

/** Parts a sheet into its rows and what stands around them. */
export function splitSheet(sheet: string) {
  const prefix = prefixOf(sheet, 'worksheet')
  const data = `${prefix}sheetData`
  // An empty sheet may have a self-closing element here; opening it up gives the new rows a place
  // to stand.
  const whole = sheet.replace(new RegExp(`<${data}\\s*/>`), `<${data}></${data}>`)
  const begin = whole.indexOf('>', whole.indexOf(`<${data}`)) + 1
  const end = whole.indexOf(`</${data}>`)
  if (end < begin) throw new Error('This sheet has no cells.')
  return { before: whole.slice(0, begin), rows: whole.slice(begin, end), after: whole.slice(end) }
}

/** Puts what has changed in the place of the elements with the same index, or between the others. */
function mergeElements<Change>(
  xml: string,
  pattern: RegExp,
  readIndex: (tag: string) => number | undefined,
  changes: ReadonlyMap<number, Change>,
  write: (index: number, change: Change, found?: RegExpExecArray) => string,
): string {
  const waiting = [...changes].sort(([a], [b]) => a - b)
  let written = ''
  let from = 0
  let index = -1
  for (const found of xml.matchAll(pattern)) {
    // An element without a readable index follows the one before it, or is 0 if it comes first.
    index = readIndex(found[1] ?? '') ?? index + 1
    // With elements at 0 and 4 and changes for 2 and 4, both are handled on reaching 4: the first
    // goes in ahead of it, the second replaces it. `from` marks how far the old text has been
    // copied. This relies on elements standing in ascending order.
    for (let next = waiting[0]; next && next[0] <= index; next = waiting[0]) {
      waiting.shift()
      const isHere = next[0] === index
      written += xml.slice(from, found.index) + write(...next, isHere ? found : undefined)
      from = found.index + (isHere ? found[0].length : 0)
    }
    if (!waiting.length) break
  }
  // Changes left over lie behind the last element, or there were no elements at all.
  return written + xml.slice(from) + waiting.map((change) => write(...change)).join('')
}

function writeCell(
  prefix: string,
  name: string,
  value: string | number,
  style: string | number | undefined,
  found?: RegExpExecArray,
): string {
  // Only the name and style go into the new cell; an old formula, value or type is dropped.
  const start = `<${prefix}c r="${name}"${style === undefined ? '' : ` s="${style}"`}`
  if (value === '') return `${start}/>`
  if (typeof value === 'number') return `${start}><${prefix}v>${value}</${prefix}v></${prefix}c>`
  // Text becomes a boolean only where the cell was one already; elsewhere `TRUE` stays text.
  if (attribute(found?.[1] ?? '', 't') === 'b' && /^(?:TRUE|FALSE)$/i.test(value)) {
    return `${start} t="b"><${prefix}v>${value.toUpperCase() === 'TRUE' ? 1 : 0}</${prefix}v></${prefix}c>`
  }
  // The text stands in the cell itself, so the workbook's shared strings need no change.
  // `xml:space` keeps spaces at its ends.
  const text = `<${prefix}t xml:space="preserve">${encodeCellText(value)}</${prefix}t>`
  return `${start} t="inlineStr"><${prefix}is>${text}</${prefix}is></${prefix}c>`
}

/** A formula may stand in one cell for many others, which would be left without it when this one changes. */
export function unshareFormulas(sheet: string, isChanged: (origin: CellPlace) => boolean): string {
  if (!sheet.includes('t="shared"')) return sheet
  const prefix = prefixOf(sheet, 'worksheet')
  const cells = elements(`${prefix}c`)
  // This copy lacks the `g` flag, with which `exec` would start each search where the last one
  // ended.
  const [formula] = [new RegExp(elements(`${prefix}f`).source)]
  const origins = new Map<string, { row: number; column: number; text: string }>()
  const readShared = (cell: string, content: string) => {
    const [whole = '', tag = '', text = ''] = content.includes('shared') ? (formula.exec(content) ?? []) : []
    const place = readCellName(attribute(cell, 'r') ?? '')
    return attribute(tag, 't') === 'shared' && place
      ? { ...place, whole, text: decodeXml(text), id: attribute(tag, 'si') ?? '' }
      : undefined
  }
  for (const [, cell = '', content = ''] of sheet.matchAll(cells)) {
    const shared = readShared(cell, content)
    // Only the cell with the formula's text counts as origin; changing one that merely refers to
    // it leaves the group intact.
    if (shared?.text && isChanged(shared)) origins.set(shared.id, shared)
  }
  if (!origins.size) return sheet
  return sheet.replace(cells, (whole, cell: string, content = '') => {
    const shared = readShared(cell, content)
    const origin = shared && origins.get(shared.id)
    if (!origin) return whole
    const text =
      shared.text || moveFormula(origin.text, shared.row - origin.row, shared.column - origin.column)
    // The replacement is a function because `$` in a formula could otherwise be read as a
    // replacement pattern.
    return whole.replace(shared.whole, () => `<${prefix}f>${encodeXml(text)}</${prefix}f>`)
  })
}

/** Some programs read no further than the `dimension` of the sheet. */
function widen(before: string, values: CellValues): string {
  // The area only grows: `A1:B3` with a change at row index 4, column index 2 becomes `A1:C5`. A
  // sheet without a dimension stays as it is.
  return before.replace(
    /(dimension\s[^>]*ref=")([A-Z]+\d+)(?::([A-Z]+\d+))?"/,
    (whole, start, first, last = first) => {
      const from = readCellName(first)
      const to = readCellName(last)
      if (!from || !to) return whole
      const rows = [...values.keys()]
      const columns = [...values.values()].flatMap((cells) => [...cells.keys()])
      const least = cellName(Math.min(from.row, ...rows), Math.min(from.column, ...columns))
      return `${start}${least}:${cellName(Math.max(to.row, ...rows), Math.max(to.column, ...columns))}"`
    },
  )
}
