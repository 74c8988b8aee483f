/** Writes texts into the cells of a sheet and leaves everything else of it as it stands, byte by byte. */
import { cellName, readCellName } from './cell-name.ts'
import { moveFormula } from './references.ts'
import { attribute, decodeXml, encodeCellText, encodeXml, prefixOf, withoutAttribute } from './xml.ts'

/** By row and column, counted from 0. */
export type CellTexts = ReadonlyMap<number, ReadonlyMap<number, string>>

export const elements = (name: string) =>
  new RegExp(`<${name}(?=[\\s/>])([^>]*?)(?:/>|>([\\s\\S]*?)</${name}>)`, 'g')

export function writeCells(sheet: string, texts: CellTexts): string {
  const prefix = prefixOf(sheet, 'worksheet')
  const isFormulaShared = new RegExp(`<${prefix}f\\s[^>]*t="shared"`).test(sheet)
  const { before, rows, after } = splitSheet(isFormulaShared ? unshareFormulas(sheet) : sheet)
  const written = mergeElements(rows, elements(`${prefix}row`), readRow, texts, (row, cells, found) => {
    const [, tag = ` r="${row + 1}"`, content = ''] = found ?? []
    const merged = mergeElements(
      content,
      elements(`${prefix}c`),
      (cell) => readCellName(attribute(cell, 'r') ?? '')?.column,
      cells,
      (column, text, cell) => writeCell(prefix, cellName(row, column), text, cell),
    )
    // `spans` says how far the row goes, and may be left out.
    return `<${prefix}row${withoutAttribute(tag, 'spans')}>${merged}</${prefix}row>`
  })
  return widen(before, texts) + written + after
}

const readRow = (tag: string) => {
  const row = attribute(tag, 'r')
  return row ? Number(row) - 1 : undefined
}

/** Around the rows. */
export function splitSheet(sheet: string) {
  const prefix = prefixOf(sheet, 'worksheet')
  const data = `${prefix}sheetData`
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
    index = readIndex(found[1] ?? '') ?? index + 1
    for (let next = waiting[0]; next && next[0] <= index; next = waiting[0]) {
      waiting.shift()
      const isHere = next[0] === index
      written += xml.slice(from, found.index) + write(...next, isHere ? found : undefined)
      from = found.index + (isHere ? found[0].length : 0)
    }
    if (!waiting.length) break
  }
  return written + xml.slice(from) + waiting.map((change) => write(...change)).join('')
}

/** As long as a number keeps all its digits. */
const NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d{1,14})?$/

/** What was a text stays one; in other cells a number is a number, or the sums of the sheet would lose it. */
function writeCell(prefix: string, name: string, text: string, found?: RegExpExecArray): string {
  const [, tag = '', content = ''] = found ?? []
  const style = attribute(tag, 's')
  const type = attribute(tag, 't')
  const start = `<${prefix}c r="${name}"${style ? ` s="${style}"` : ''}`
  if (!text) return `${start}/>`
  const wasText = (type === 's' || type === 'str' || type === 'inlineStr') && !content.includes(`<${prefix}f`)
  if (!wasText && NUMBER.test(text)) return `${start}><${prefix}v>${text}</${prefix}v></${prefix}c>`
  if (type === 'b' && /^(?:TRUE|FALSE)$/i.test(text)) {
    return `${start} t="b"><${prefix}v>${text.toUpperCase() === 'TRUE' ? 1 : 0}</${prefix}v></${prefix}c>`
  }
  const value = `<${prefix}t xml:space="preserve">${encodeCellText(text)}</${prefix}t>`
  return `${start} t="inlineStr"><${prefix}is>${value}</${prefix}is></${prefix}c>`
}

/** A formula may stand in one cell for many others, which would be left without it when this one changes. */
export function unshareFormulas(sheet: string): string {
  const prefix = prefixOf(sheet, 'worksheet')
  const cells = elements(`${prefix}c`)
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
    if (shared?.text) origins.set(shared.id, shared)
  }
  return sheet.replace(cells, (whole, cell: string, content = '') => {
    const shared = readShared(cell, content)
    const origin = shared && origins.get(shared.id)
    if (!origin) return whole
    const text =
      shared.text || moveFormula(origin.text, shared.row - origin.row, shared.column - origin.column)
    return whole.replace(shared.whole, () => `<${prefix}f>${encodeXml(text)}</${prefix}f>`)
  })
}

/** Some programs read no further than the sheet says that it goes. */
function widen(before: string, texts: CellTexts): string {
  return before.replace(
    /(dimension\s[^>]*ref=")([A-Z]+\d+)(?::([A-Z]+\d+))?"/,
    (whole, start, first, last = first) => {
      const from = readCellName(first)
      const to = readCellName(last)
      if (!from || !to) return whole
      const rows = [...texts.keys()]
      const columns = [...texts.values()].flatMap((cells) => [...cells.keys()])
      const least = cellName(Math.min(from.row, ...rows), Math.min(from.column, ...columns))
      return `${start}${least}:${cellName(Math.max(to.row, ...rows), Math.max(to.column, ...columns))}"`
    },
  )
}
