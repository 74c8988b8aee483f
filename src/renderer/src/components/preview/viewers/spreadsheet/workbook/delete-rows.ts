/**
 * Takes rows out of a sheet. What lies below moves up, and with it everything in the workbook that names a cell there:
 * formulas, merged cells, tables, charts, notes.
 */

import { changeReferences } from '../../../../../../../../resources/skills-shared/references.mjs'
import type { Archive } from './archive.ts'
import { cellName, readCellName } from './cell-name.ts'
import type { SheetPart } from './read-xlsx.ts'
import { createRemoval, type Removal } from './references.ts'
import { elements, splitSheet, unshareFormulas } from './write-cells.ts'
import { attribute, decodeXml, encodeXml, prefixOf } from './xml.ts'

/** Elements that say by `ref` or `sqref` for which cells they are there. */
const FOR_CELLS =
  'mergeCell|hyperlink|dataValidation|conditionalFormatting|protectedRange|ignoredError|autoFilter|sortState|comment|threadedComment|sparkline'
const LISTS =
  'mergeCells|hyperlinks|dataValidations|conditionalFormattings|protectedRanges|ignoredErrors|sparklineGroups|ext|extLst'
const FORMULAS = 'f|formula|formula1|formula2|definedName|calculatedColumnFormula|totalsRowFormula'

export async function deleteRows(archive: Archive, sheet: SheetPart, rows: number[]): Promise<void> {
  const removal = createRemoval(rows)
  const own = new Set([sheet.path])
  archive.write(
    sheet.path,
    removeRows(
      unshareFormulas(await archive.read(sheet.path), () => true),
      removal,
    ),
  )
  for (const { type, path } of await archive.relations(sheet.path)) {
    own.add(path)
    const move = MOVES[type]
    if (move) archive.write(path, move(await archive.read(path), removal))
  }
  for (const path of archive.paths()) {
    if (
      !/^xl\/(?:workbook|worksheets\/[^/]+|charts\/[^/]+|tables\/[^/]+|pivotCache\/pivotCacheDefinition\d*)\.xml$/.test(
        path,
      )
    )
      continue
    const xml = await archive.read(path)
    // A formula that many cells share is written into each of them when it names another sheet: moved as one, it would be
    // wrong in all but the first.
    const whole = /t="shared"[^>]*>[^<]*!/.test(xml) ? unshareFormulas(xml, () => true) : xml
    const moved = moveSource(moveFormulas(whole, own.has(path), sheet.name, removal), sheet.name, removal)
    if (moved !== xml) archive.write(path, moved)
  }
}

/** How the parts that belong to one sheet alone are changed, by the type of their relation. */
const MOVES: Record<string, (xml: string, removal: Removal) => string> = {
  table: moveAttributes,
  pivotTable: (xml, removal) =>
    xml.replace(/<(?:\w+:)?location\s[^>]*>/, (tag) => moveAttributes(tag, removal)),
  comments: moveElements,
  threadedComment: moveElements,
  /** Pictures and charts move with their rows. */
  drawing: (xml, { moveRow }) =>
    xml.replace(/(<(?:\w+:)?row>)(\d+)</g, (_, start, row) => `${start}${moveRow(Number(row))}<`),
  /** The boxes in which notes are shown. */
  vmlDrawing: (xml, { isRemoved, moveRow }) =>
    xml.replace(/<v:shape[\s>][\s\S]*?<\/v:shape>/g, (shape) => {
      const row = /<x:Row>(\d+)</.exec(shape)?.[1]
      if (row === undefined) return shape
      return isRemoved(Number(row)) ? '' : shape.replace(/<x:Row>\d+/, `<x:Row>${moveRow(Number(row))}`)
    }),
}

function removeRows(sheet: string, removal: Removal): string {
  const prefix = prefixOf(sheet, 'worksheet')
  const { before, rows, after } = splitSheet(sheet)
  let row = -1
  const kept = rows.replace(elements(`${prefix}row`), (whole, tag: string, content = '') => {
    row = Number(attribute(tag, 'r') ?? row + 2) - 1
    if (removal.isRemoved(row)) return ''
    const next = removal.moveRow(row)
    if (next === row) return whole
    const start = `<${prefix}row${tag.replace(/(\sr=["'])\d+/, `$1${next + 1}`)}`
    const cells = content.replace(
      new RegExp(`(<${prefix}c\\s(?:[^>]*?\\s)?r=["'])([A-Z]+)\\d+`, 'g'),
      `$1$2${next + 1}`,
    )
    return `${start}>${cells}</${prefix}row>`
  })
  // A formula that fills several cells names them in its tag.
  const formulas = new RegExp(`<${prefix}f\\s[^>]*>`, 'g')
  const moved = kept.replace(formulas, (tag) => moveAttributes(tag, removal))
  return moveAttributes(before, removal) + moved + moveElements(after, removal)
}

/**
 * Moves the cells that a tag's attributes name. A tag whose cells are all gone stays as it is, such as the one with the
 * sheet's size or the chosen cell.
 */
function moveAttributes(xml: string, { moveArea }: Removal): string {
  return xml.replace(/(\s(?:ref|sqref|activeCell|topLeftCell|r1|r2)=")([^"]+)"/g, (_, start, areas) => {
    const moved = areas.split(' ').map((area: string) => moveArea(area) ?? area)
    return `${start}${moved.join(' ')}"`
  })
}

/** Moves the cells that a pivot table sums up. */
const moveSource = (xml: string, sheetName: string, removal: Removal) =>
  xml.replace(/<(?:\w+:)?worksheetSource\s[^>]*>/, (tag) =>
    attribute(tag, 'sheet') === sheetName ? moveAttributes(tag, removal) : tag,
  )

function moveElements(xml: string, { moveArea }: Removal): string {
  const pattern = new RegExp(`<((?:\\w+:)?(?:${FOR_CELLS}))(?=[\\s/>])([^>]*?)(?:/>|>[\\s\\S]*?</\\1>)`, 'g')
  const moved = xml.replace(pattern, (whole, name: string, tag: string) => {
    // Newer kinds of elements name their cells in an element within them instead of an attribute.
    const found = /(\s(?:ref|sqref)=")([^"]+)/.exec(tag) ?? /(<(?:\w+:)?sqref>)([^<]+)/.exec(whole)
    if (!found) return whole
    const [old, start = '', areas = ''] = found
    const left = areas.split(' ').flatMap((area) => moveArea(area) ?? [])
    const isLoneCell = name.endsWith('mergeCell') && left.every(isSingle)
    return left.length && !isLoneCell ? whole.replace(old, () => `${start}${left.join(' ')}`) : ''
  })
  // An empty list is taken for a damaged file, and so may be one with a wrong count, which can be left out.
  return withoutEmptyLists(moved).replace(
    new RegExp(`(<(?:\\w+:)?(?:${LISTS})(?:\\s[^>]*)?)\\scount="\\d+"`, 'g'),
    '$1',
  )
}

/** Looks again after each change, since an empty list may have been all that another one held. */
function withoutEmptyLists(xml: string): string {
  const left = xml
    .replace(/<(\w+:)?sparklineGroup[\s>](?:(?!<(?:\w+:)?sparkline>)[\s\S])*?<\/(\w+:)?sparklineGroup>/g, '')
    .replace(new RegExp(`<((?:\\w+:)?(?:${LISTS}))(?=[\\s>])[^>]*>\\s*</\\1>`, 'g'), '')
  return left === xml ? xml : withoutEmptyLists(left)
}

function isSingle(area: string): boolean {
  const [first, last = first] = area.split(':')
  const place = readCellName(first ?? '')
  return first === last && place !== undefined && cellName(place.row, place.column) === first
}

/**
 * Moves what formulas name. Only those of the sheet itself name its cells without its name. A formula that has lost some of
 * its cells loses its result, too, and so does one that names columns of tables or counts rows, such as ROW()-1.
 */
function moveFormulas(xml: string, isOwn: boolean, sheetName: string, { moveArea }: Removal): string {
  const pattern = new RegExp(
    `(<((?:\\w+:)?(?:${FORMULAS}))(?:\\s[^>]*)?>)([^<]+)(</\\2>)(<(?:\\w+:)?v(?:\\s[^>]*)?>[^<]*</(?:\\w+:)?v>)?`,
    'g',
  )
  return xml.replace(pattern, (whole, start: string, _name, text: string, end: string, result = '') => {
    const formula = decodeXml(text)
    let isSmaller = /\[|\bROW\(/i.test(formula)
    const moved = changeReferences(formula, (area: string, sheet: string | undefined) => {
      const isMeant = sheet === undefined ? isOwn : sheet.toLowerCase() === sheetName.toLowerCase()
      if (!isMeant) return area
      const left = moveArea(area)
      isSmaller ||= left === undefined || countRows(left) !== countRows(area)
      return left
    })
    if (moved === formula && !(isSmaller && result)) return whole
    return start + (moved === formula ? text : encodeXml(moved)) + end + (isSmaller ? '' : result)
  })
}

/** For whole columns this is NaN, which never equals itself: they lose a row with every one that goes. */
function countRows(area: string): number {
  const [first = Number.NaN, last = first] = area.match(/\d+/g)?.map(Number) ?? []
  return last - first
}
