import type { Archive } from './archive.ts'
import { readCellName } from './cell-name.ts'
import { type CellText, createPacker, type PackedSheet } from './packed-sheet.ts'
import { attribute, decodeCellText, prefixOf, tagsOf } from './xml.ts'

export interface SheetPart {
  name: string
  path: string
}

export interface WorkbookParts {
  path: string
  sheets: SheetPart[]
  stringsPath: string | undefined
}

/** Of its sheets those that have cells, in the workbook's order. */
export async function findParts(archive: Archive): Promise<WorkbookParts | undefined> {
  const path = (await archive.relations('')).find(({ type }) => type === 'officeDocument')?.path
  if (!path?.endsWith('.xml')) return undefined
  const relations = await archive.relations(path)
  const sheets = tagsOf(await archive.read(path), 'sheet').flatMap((tag) => {
    const id = attribute(tag, '\\w+:id')
    const part = relations.find((relation) => relation.id === id && relation.type === 'worksheet')
    return part ? { name: attribute(tag, 'name') ?? '', path: part.path } : []
  })
  return { path, sheets, stringsPath: relations.find(({ type }) => type === 'sharedStrings')?.path }
}

export async function readSheet(
  archive: Archive,
  parts: WorkbookParts,
  { path }: SheetPart,
): Promise<PackedSheet> {
  const strings = parts.stringsPath ? splitStrings(await archive.read(parts.stringsPath)) : []
  const known: CellText[] = []
  const packer = createPacker()
  const sharedText = (index: number) => {
    const text = known[index] ?? packer.addText(readText(strings[index] ?? ''))
    known[index] = text
    return text
  }
  for (const { row, column, tag, content } of cellsOf(await archive.read(path))) {
    const type = /\st="(\w+)"/.exec(tag)?.[1]
    if (type === 'inlineStr') packer.addCell(row, column, packer.addText(readText(content)))
    else {
      const value = /<(?:\w+:)?v[^>]*>([^<]*)</.exec(content)?.[1]
      if (value === undefined) continue
      const text = type === 's' ? sharedText(Number(value)) : packer.addText(readValue(type, value))
      packer.addCell(row, column, text)
    }
  }
  return packer.pack()
}

/** As it is stored, whatever format the cell shows it in. */
function readValue(type: string | undefined, value: string): string {
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
  if (type && type !== 'n') return decodeCellText(value)
  const number = Number(value)
  return Number.isNaN(number) ? value : String(number)
}

/** By their ends, which takes a tenth of the time that a pattern needs for half a million of them. */
function splitStrings(xml: string): string[] {
  const end = `</${prefixOf(xml, 'sst')}si>`
  return xml.replace(/<((?:\w+:)?si)\s*\/>/g, '<$1></$1>').split(end)
}

const PLAIN = /<(?:\w+:)?si>\s*<(?:\w+:)?t(?:\sxml:space="preserve")?>([^<]*)<\/(?:\w+:)?t>\s*$/

/** Of one or more pieces, each in a format of its own. How Chinese and Japanese words sound is no part of it. */
function readText(xml: string): string {
  const plain = PLAIN.exec(xml)?.[1]
  if (plain !== undefined) return decodeCellText(plain)
  const pieces = xml
    .replace(/<(\w+:)?rPh[\s>][\s\S]*?<\/(\w+:)?rPh>/g, '')
    .matchAll(/<(?:\w+:)?t(?:\s[^>]*)?>([^<]*)</g)
  return decodeCellText(Array.from(pieces, ([, text]) => text).join(''))
}

export interface CellPart {
  row: number
  column: number
  tag: string
  content: string
}

/** A row or cell without a name follows the one before it. */
function* cellsOf(xml: string): Generator<CellPart> {
  const prefix = prefixOf(xml, 'worksheet')
  const pattern = new RegExp(
    `<${prefix}row(?=[\\s/>])([^>]*)>|<${prefix}c(?=[\\s/>])([^>]*?)(?:/>|>([\\s\\S]*?)</${prefix}c>)`,
    'g',
  )
  pattern.lastIndex = Math.max(0, xml.indexOf(`<${prefix}sheetData`))
  const end = xml.indexOf(`</${prefix}sheetData>`)
  let row = -1
  let column = -1
  for (let found = pattern.exec(xml); found && found.index < end; found = pattern.exec(xml)) {
    const [, rowTag, tag = '', content = ''] = found
    if (rowTag !== undefined) {
      const number = /\sr="(\d+)"/.exec(rowTag)?.[1]
      row = number ? Number(number) - 1 : row + 1
      column = -1
    } else {
      const place = readCellName(/\sr="(\w+)"/.exec(tag)?.[1] ?? '')
      column = place?.column ?? column + 1
      yield { row: place?.row ?? row, column, tag, content }
    }
  }
}
