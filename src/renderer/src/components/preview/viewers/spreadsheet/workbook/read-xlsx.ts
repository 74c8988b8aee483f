/*
 * Turns the XML of an .xlsx archive into packed sheets for the page. The workbook part comes
 * first: it gives the sheets in their order, the paths of shared texts and styles, and the date
 * system, and `readSheet` needs that result together with the XML of one sheet. `readSheet` then
 * walks the cells in file order, settles a text, a format and two flags for each, and hands them
 * to a packer. Shared texts are split once and stay undecoded until a cell asks for one.
 */
import { createUncalculatedTest } from '../../../../../../../../resources/skills-shared/uncalculated.mjs'
import type { Archive } from './archive.ts'
import { type CellText, createPacker, type PackedSheet } from './packed-sheet.ts'
import { showFormula } from './results.ts'
import { type CellPart, cellsOf, createFormulaReader, valueIn } from './sheet-cells.ts'
import { readFormats } from './styles.ts'
import { findHeaders, isWithin } from './tables.ts'
import { attribute, decodeCellText, prefixOf, tagsOf } from './xml.ts'

export interface SheetPart {
  name: string
  path: string
}

export interface WorkbookParts {
  path: string
  sheets: SheetPart[]
  stringsPath: string | undefined
  stylesPath: string | undefined
  isFrom1904: boolean
  /** Whether nobody has calculated the formulas of a sheet, whose XML it gets. */
  isUncalculated: (sheet: string) => boolean
}

/** Finds the sheets of a workbook, in their order, and what they share. A sheet may hold nothing but a chart. */
export async function findParts(archive: Archive): Promise<WorkbookParts | undefined> {
  const path = (await archive.relations('')).find(({ type }) => type === 'officeDocument')?.path
  if (!path?.endsWith('.xml')) return undefined
  const relations = await archive.relations(path)
  const xml = await archive.read(path)
  const pathOf = (wanted: string) => relations.find(({ type }) => type === wanted)?.path
  const sheets = tagsOf(xml, 'sheet').flatMap((tag) => {
    const id = attribute(tag, '\\w+:id')
    const part = relations.find((relation) => relation.id === id && /^(work|chart)sheet$/.test(relation.type))
    return part ? { name: attribute(tag, 'name') ?? '', path: part.path } : []
  })
  const from1904 = attribute(tagsOf(xml, 'workbookPr')[0] ?? '', 'date1904')
  return {
    path,
    sheets,
    stringsPath: pathOf('sharedStrings'),
    stylesPath: pathOf('styles'),
    isFrom1904: from1904 === '1' || from1904 === 'true',
    isUncalculated: createUncalculatedTest(xml),
  }
}

export async function readSheet(
  archive: Archive,
  parts: WorkbookParts,
  { path }: SheetPart,
  xml: string,
): Promise<PackedSheet> {
  const readString = await createStringReader(archive, parts)
  const known: CellText[] = []
  const packer = createPacker()
  const sharedText = (index: number) => {
    // A shared text is packed at its first use, and later cells with the same index get the same
    // `CellText`.
    const text = known[index] ?? packer.addText(readString(index))
    known[index] = text
    return text
  }
  const readFormula = createFormulaReader()
  const formats = parts.stylesPath ? readFormats(await archive.read(parts.stylesPath)) : []
  const headers = await findHeaders(archive, path)
  const columnFormats = columnStylesOf(xml).map(({ style, ...columns }) => ({
    ...columns,
    format: formats[style] ?? 0,
  }))

  const readCell = (cell: CellPart): { text?: CellText; isText: boolean } => {
    const { tag, content } = cell
    const type = /\st="(\w+)"/.exec(tag)?.[1]
    // Stands before the first return: the formula reader has to meet every cell in order, or later
    // cells that share a formula would not find it.
    const formula = readFormula(cell)
    if (type === 'inlineStr') return { text: packer.addText(readText(content)), isText: true }
    const value = valueIn(content)
    // An empty value is a result for type `str`, whose text may be empty. With another type it
    // counts as missing, like no value at all, and the formula is shown instead.
    if (formula && !value && (value === undefined || type !== 'str')) {
      return { text: packer.addText(showFormula(formula.text)), isText: true }
    }
    if (!value) return { isText: false }
    if (type === 's') return { text: sharedText(Number(value)), isText: true }
    // Without a type, or with `n`, the value is a number, so 1.50 becomes the text 1.5. What gives
    // NaN goes on as a text.
    const number = type && type !== 'n' ? Number.NaN : Number(value)
    const isText = Number.isNaN(number)
    return { text: packer.addText(isText ? readOther(type, value) : String(number)), isText }
  }
  for (const cell of cellsOf(xml)) {
    const { row, column, tag, content } = cell
    const { text, isText } = readCell(cell)
    const style = /\ss="(\d+)"/.exec(tag)?.[1]
    const isHeader = headers.length > 0 && headers.some((header) => isWithin(cell, header))
    // Booleans, errors and results of formulas count as text here, but a number typed in their
    // place may become a number.
    const keepsText = isText && !/\st="[be]"/.test(tag) && !/<(?:\w+:)?f[\s>]/.test(content)
    const format = isHeader ? '@' : (formats[Number(style)] ?? 0)
    // An empty cell without a format is still packed when columns have formats: else a lookup
    // would miss it and take the format of its column.
    if (text || format || columnFormats.length) {
      packer.addCell(row, column, text, { format, isText, keepsText })
    }
  }
  return packer.pack({
    columnFormats,
    isFrom1904: parts.isFrom1904,
    takesFormats: formats.length > 0,
    hasMore: (await archive.relations(path)).some(({ type }) => /^(drawing|comments)$/.test(type)),
  })
}

function readOther(type: string | undefined, value: string): string {
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
  return decodeCellText(value)
}

export async function createStringReader(archive: Archive, { stringsPath }: WorkbookParts) {
  const strings = stringsPath ? splitStrings(await archive.read(stringsPath)) : []
  return (index: number) => readText(strings[index] ?? '')
}

/**
 * Splits the shared texts by their end tags, which takes a tenth of the time that a pattern needs for half a million of
 * them.
 */
function splitStrings(xml: string): string[] {
  const end = `</${prefixOf(xml, 'sst')}si>`
  // An empty entry closed in its own tag has no end tag to split at, which would shift the index
  // of each text behind it, so it is written out first.
  return xml.replace(/<((?:\w+:)?si)\s*\/>/g, '<$1></$1>').split(end)
}

/**
 * Has no anchor at the start, since the first piece also carries the opening of the list.
 */
const PLAIN = /<(?:\w+:)?si>\s*<(?:\w+:)?t(?:\sxml:space="preserve")?>([^<]*)<\/(?:\w+:)?t>\s*$/

/**
 * A text has one or more pieces, each in a format of its own. Notes on how Chinese and Japanese words sound are left out.
 */
export function readText(xml: string): string {
  const plain = PLAIN.exec(xml)?.[1]
  if (plain !== undefined) return decodeCellText(plain)
  const pieces = xml
    .replace(/<(\w+:)?rPh[\s>][\s\S]*?<\/(\w+:)?rPh>/g, '')
    .matchAll(/<(?:\w+:)?t(?:\s[^>]*)?>([^<]*)</g)
  return decodeCellText(Array.from(pieces, ([, text]) => text).join(''))
}

/** The styles of columns, for cells that the sheet does not have. */
export const columnStylesOf = (sheet: string) =>
  tagsOf(sheet.slice(0, sheet.search(/<(?:\w+:)?sheetData/)), 'col').flatMap((tag) => {
    const [first = 0, last = 0, style = 0] = ['min', 'max', 'style'].map((name) =>
      Number(attribute(tag, name)),
    )
    // Columns count from 1 in the file: min 2 and max 4 become first 1 and last 3. Style 0 is the
    // default and needs no entry.
    return style ? { first: first - 1, last: last - 1, style } : []
  })
