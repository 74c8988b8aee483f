/** What stands in the cells of an .xlsx or .csv file. */
import { basename, extname } from 'node:path'
import { decodeSigns, parseCell, writeDate, writeDuration } from './cells.mjs'
import { Refusal, readText } from './command-line.mjs'
import { findDecimals, guessSeparator, parseCsv, readFigure, writeCsv } from './csv.mjs'
import { openOffice } from './office-file.mjs'
import { createUncalculatedTest } from './uncalculated.mjs'
import { find, findAll, findDeep, get, isNamed, parseXml, textOf } from './xml.mjs'

/**
 * Sheets with `name`, `isHidden`, `rows()` and `others()`. The rows are `{ row, cells }`: cells by their column, each with its
 * `value` and, in a workbook, its `formula` and the `number` behind a date. The others are lines on what stands beside cells.
 * A sheet of texts also knows by `decimalOf` what stands before the decimals in them, and one of a workbook by `joined()`
 * which cells are joined into one.
 */
export async function openTable(path) {
  const kind = extname(path).toLowerCase()
  if (['.csv', '.tsv', '.txt'].includes(kind)) {
    const text = await readText(path)
    const separator = kind === '.tsv' ? '\t' : guessSeparator(text)
    const rows = parseCsv(text, separator)
    const decimalOf = findDecimals(rows, separator)
    const name = basename(path, extname(path))
    return [{ name, isHidden: false, decimalOf, rows: () => fromTexts(rows, decimalOf), others: () => [] }]
  }
  if (!['.xlsx', '.xlsm', '.xltx'].includes(kind)) {
    throw new Refusal(`${path} is no .xlsx or .csv file. Ask the user to save it as one of these.`)
  }
  return openSheets(await openOffice(path, 'xlsx'))
}

function* fromTexts(rows, decimalOf) {
  for (const [index, row] of rows.entries()) {
    const cells = row.flatMap((text, column) =>
      text === '' ? [] : [[column + 1, { value: readFigure(text, decimalOf(column)) ?? text }]],
    )
    yield { row: index + 1, cells: new Map(cells) }
  }
}

export function openSheets(office) {
  const book = office.tree(office.main)
  const parts = new Map(office.relations(office.main).map((relation) => [relation.id, relation]))
  const strings = readStrings(office)
  const isDate = createDateTest(office)
  const starts1904 = ['1', 'true'].includes(get(find(book, 'workbookPr'), 'date1904'))
  const isUncalculated = createUncalculatedTest(office.read(office.main).toString('utf8'))
  return findAll(find(book, 'sheets'), 'sheet').flatMap((sheet) => {
    const key = Object.keys(sheet.attributes).find((name) => name.endsWith(':id'))
    const part = parts.get(sheet.attributes[key])
    if (part?.type !== 'worksheet') return []
    return {
      name: get(sheet, 'name'),
      isHidden: (get(sheet, 'state') ?? 'visible') !== 'visible',
      part: part.target,
      rows: () => {
        const text = office.read(part.target).toString('utf8')
        return readRows(text, { strings, isDate, starts1904, isUncalculated: isUncalculated(text) })
      },
      joined: () => listJoined(office.read(part.target).toString('utf8')),
      others: () => listOthers(office, part.target),
    }
  })
}

/** Has programs calculate the workbook when they open it. Otherwise they go on showing the stored results. */
export function calculateWhenOpened(book) {
  const prefix = book.name.slice(0, -'workbook'.length)
  const known = find(book, 'calcPr')
  const settings = known ?? { name: `${prefix}calcPr`, attributes: {}, children: [] }
  settings.attributes.fullCalcOnLoad = '1'
  // With the number of a program that doesn't calculate, true zeros would count as missing results.
  delete settings.attributes.calcId
  if (known) return
  const before = ['sheets', 'functionGroups', 'externalReferences', 'definedNames']
  const place = book.children.findLastIndex((child) => before.some((name) => isNamed(child, name)))
  book.children.splice(place + 1, 0, settings)
}

export const partOfType = (office, type) =>
  office.relations(office.main).find((relation) => relation.type === type)?.target

export function readStrings(office) {
  const part = partOfType(office, 'sharedStrings')
  if (!part || !office.has(part)) return []
  return findAll(office.tree(part), 'si').map(readString)
}

/** The text of a cell, without the small signs above it that show how it is spoken. */
export function readString(element) {
  const runs = findAll(element, 'r').map((run) => textOf(find(run, 't')))
  return readSigns(textOf(find(element, 't')) + runs.join(''))
}

/** Decodes signs that XML cannot hold, such as the line ends of Windows, which some programs write. */
const readSigns = (text) => (text.includes('_x') ? decodeSigns(text).replace(/\r\n?/g, '\n') : text)

/** Only the format of a number says that it is a date, or a "duration", whose hours go beyond a day. */
export function createDateTest(office) {
  const part = partOfType(office, 'styles')
  if (!part) return () => false
  const styles = office.tree(part)
  const codes = new Map(
    [...findDeep(find(styles, 'numFmts'), 'numFmt')].map((each) => [
      get(each, 'numFmtId'),
      get(each, 'formatCode'),
    ]),
  )
  const looks = findAll(find(styles, 'cellXfs'), 'xf').map((each) => {
    const id = get(each, 'numFmtId') ?? '0'
    const code = codes.get(id)?.replace(/"[^"]*"|\\.|\[(?!h|m|s)[^\]]*\]/gi, '')
    const known = Number(id)
    if (known === 46 || /\[[hms]+\]/i.test(code)) return 'duration'
    return code
      ? /[ymdhs]/i.test(code) && !/^general/i.test(code)
      : (known >= 14 && known <= 22) ||
          (known >= 27 && known <= 36) ||
          (known >= 45 && known <= 47) ||
          (known >= 50 && known <= 58)
  })
  return (style) => looks[Number(style ?? 0)] ?? false
}

const JOINED = /<(?:\w+:)?mergeCell\s[^>]*?\bref=["']([A-Z]{1,3}\d{1,7}):([A-Z]{1,3}\d{1,7})/g

/** The first and the last of each group of joined cells. */
const listJoined = (text) =>
  Array.from(text.matchAll(JOINED), ([, ...places]) => places.map((place) => parseCell(place)))

const ROW = /<(?:\w+:)?row\b[^>]*?(?:\/>|>[\s\S]*?<\/(?:\w+:)?row>)/g

/** Reads a sheet row by row, since the tree of a whole large sheet would not fit into memory. */
function* readRows(text, book) {
  let last = 0
  for (const [found] of text.matchAll(ROW)) {
    const element = parseXml(found)
    const row = Number(get(element, 'r') ?? last + 1)
    last = row
    const cells = new Map()
    let column = 0
    for (const cell of findAll(element, 'c')) {
      column = parseCell(get(cell, 'r'))?.column ?? column + 1
      const content = readCell(cell, book)
      if (content) cells.set(column, content)
    }
    yield { row, cells }
  }
}

/**
 * Writes a value for people and models: without the tail that sums have on a computer, such as 0.1 + 0.2. Whole numbers have
 * none.
 */
export function writeValue(value) {
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value !== 'number') return value ?? ''
  return String(Number.isSafeInteger(value) ? value : Number(value.toPrecision(15)))
}

/** Each sheet as CSV below its name, with what stands beside its cells; rows that are empty leave one empty line. */
export function writeSheets(office) {
  const texts = openSheets(office).map(({ name, isHidden, rows, others }) => {
    const lines = [`## ${name}${isHidden ? ' (hidden)' : ''}`]
    let next = 0
    for (const { row, cells } of rows()) {
      const texts = []
      for (const [column, { value, formula, isUnknown }] of cells) {
        texts[column - 1] = isUnknown ? `=${textOf(formula)}` : writeValue(value)
      }
      if (texts.every((text) => text === '')) continue
      if (row !== next) lines.push('')
      lines.push(writeCsv([Array.from(texts)]).trimEnd())
      next = row + 1
    }
    const beside = others()
    return [...lines, ...(beside.length ? ['', ...beside] : [])].join('\n')
  })
  return texts.join('\n\n')
}

/** Describes what stands beside a sheet's cells: comments, pictures, charts and text boxes. */
function listOthers(office, sheet) {
  return office.relations(sheet).flatMap(({ type, target }) => {
    if (!office.has(target)) return []
    if (type === 'comments') return [...findDeep(office.tree(target), 'comment')].map(writeComment)
    return type === 'drawing' ? office.tree(target).children.map(nameDrawing) : []
  })
}

function textIn(element) {
  const paragraphs = [...findDeep(element, 'p')]
  const texts = (paragraphs.length ? paragraphs : [element]).map((each) =>
    [...findDeep(each, 't')].map(textOf).join(''),
  )
  return texts.join(' ').replace(/\s+/g, ' ').trim()
}

const writeComment = (comment) => `Comment on ${get(comment, 'ref')}: ${textIn(comment)}`

/** Names a drawing, such as "[Chart 1]" or "[TextBox 2: Prices without VAT]". */
function nameDrawing(anchor) {
  const [settings] = findDeep(anchor, 'cNvPr')
  const name = get(settings, 'descr') || get(settings, 'name') || 'Drawing'
  return `[${[name, textIn(anchor)].filter(Boolean).join(': ')}]`
}

export function readCell(cell, { strings, isDate, starts1904, isUncalculated }) {
  const formula = find(cell, 'f')
  if (formula && isUncalculated) return { value: null, formula, isUnknown: true }
  const text = textOf(find(cell, 'v'))
  const type = get(cell, 't')
  const made = formula ? { formula, ...(text === '' && type !== 'str' ? { isUnknown: true } : {}) } : {}
  if (type === 's') return { value: strings[Number(text)] ?? '', ...made }
  if (type === 'inlineStr') return { value: readString(find(cell, 'is')), ...made }
  if (type === 'str' || type === 'e' || type === 'd')
    return { value: readSigns(text), ...made, isError: type === 'e' }
  if (type === 'b') return { value: text === '1', ...made }
  if (text === '') return formula ? { value: null, ...made } : undefined
  const number = Number(text)
  const kind = isDate(get(cell, 's'))
  if (!kind) return { value: number, ...made }
  if (kind === 'duration') return { value: writeDuration(number), number, ...made }
  return { value: writeDate(number + (starts1904 ? 1462 : 0)), number, ...made }
}
