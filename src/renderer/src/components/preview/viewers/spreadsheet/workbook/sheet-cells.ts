/** The cells of a sheet as they stand in its XML, and their formulas. */

import { moveFormula } from '../../../../../../../../resources/skills-shared/references.mjs'
import { type CellPlace, readCellName } from './cell-name.ts'
import { attribute, decodeXml, prefixOf } from './xml.ts'

export interface CellPart {
  row: number
  column: number
  tag: string
  content: string
  /** Where it stands in the text. */
  start: number
  end: number
}

/** A row or cell without a name follows the one before it. */
export function* cellsOf(xml: string): Generator<CellPart> {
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
      const start = found.index
      yield { row: place?.row ?? row, column, tag, content, start, end: start + found[0].length }
    }
  }
}

/**
 * The value in the content of a cell; undefined where there is none, as for a formula without a result. An empty text, which
 * many programs write as `<v/>`, is a value.
 */
export function valueIn(content: string): string | undefined {
  const found = /<(?:\w+:)?v(?=[\s/>])[^>]*?(?:\/>|>([^<]*)<)/.exec(content)
  return found ? (found[1] ?? '') : undefined
}

interface SharedFormula extends CellPlace {
  text: string
}

/**
 * The returned function has to get all cells in their order: a formula that many cells share may stand only in the first of
 * them.
 */
export function createFormulaReader() {
  const shared = new Map<string, SharedFormula>()
  /** Formulas that fill several cells together. */
  const filling: { from: CellPlace; to: CellPlace; text: string }[] = []
  return ({ row, column, content }: CellPart): { text: string; isOfMany: boolean } | undefined => {
    const found = /<(?:\w+:)?f(?=[\s/>])([^>]*?)(?:\/>|>([^<]*)<)/.exec(content)
    if (!found) {
      const area = filling.find(
        ({ from, to }) => row >= from.row && row <= to.row && column >= from.column && column <= to.column,
      )
      return area && { text: area.text, isOfMany: true }
    }
    const [, tag = '', written = ''] = found
    const type = attribute(tag, 't')
    if (type === 'array' || type === 'dataTable') {
      const inputs = ['r1', 'r2'].flatMap((name) => attribute(tag, name) ?? [])
      const text = type === 'array' ? decodeXml(written) : `TABLE(${inputs.join()})`
      const [from, to = from] = attribute(tag, 'ref')?.split(':').map(readCellName) ?? []
      // Formulas that fill a single cell stay out of the list. A column may have thousands of them, and each cell looks
      // through it.
      if (from && to && (to.row > from.row || to.column > from.column)) filling.push({ from, to, text })
      return { text, isOfMany: true }
    }
    const text = decodeXml(written)
    const id = attribute(tag, 'si') ?? ''
    if (type === 'shared' && text) shared.set(id, { row, column, text })
    const first = type === 'shared' && !text ? shared.get(id) : undefined
    const own = first ? moveFormula(first.text, row - first.row, column - first.column) : text
    return { text: own, isOfMany: false }
  }
}
