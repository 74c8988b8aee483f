/** The first row of a table names its columns; both must say the same, or the workbook counts as damaged. */
import { TABLE_REFERENCE } from '../../../../../../../../resources/skills-shared/formula.mjs'
import type { Archive } from './archive.ts'
import { type CellPlace, cellName, readCellName } from './cell-name.ts'
import { type CellValues, plainValue } from './cell-values.ts'
import { cellsOf } from './sheet-cells.ts'
import { attribute, encodeXml, tagsOf } from './xml.ts'

interface Header extends CellPlace {
  /** The part of its table. */
  path: string
  /** The tags of its columns, the first of which stands at this place. */
  columns: string[]
}

export async function findHeaders(archive: Archive, sheetPath: string): Promise<Header[]> {
  const headers: Header[] = []
  for (const { type, path } of await archive.relations(sheetPath)) {
    if (type !== 'table') continue
    const xml = await archive.read(path)
    const [table = ''] = tagsOf(xml, 'table')
    const first = readCellName(attribute(table, 'ref')?.split(':')[0] ?? '')
    if (!first || attribute(table, 'headerRowCount') === '0') continue
    headers.push({ ...first, path, columns: tagsOf(xml, 'tableColumn') })
  }
  return headers
}

export const isWithin = ({ row, column }: CellPlace, header: Header) =>
  row === header.row && header.columns[column - header.column] !== undefined

export async function renameTableColumns(
  archive: Archive,
  sheetPath: string,
  values: CellValues,
): Promise<void> {
  /** Of each table, its new names by the old ones, as they stand in formulas. */
  const renamed = new Map<string, Map<string, string>>()
  for (const { path, row, column: first, columns } of await findHeaders(archive, sheetPath)) {
    const names = new Map<string, string>()
    let xml = await archive.read(path)
    for (const [column, value] of values.get(row) ?? []) {
      const tag = columns[column - first]
      if (!tag) continue
      const name = encodeXml(String(plainValue(value)))
      names.set(encodeXml(attribute(tag, 'name') ?? ''), name)
      const written = tag.replace(/(\sname=")[^"]*/, (_, start) => start + name)
      xml = xml.replace(tag, () => written)
    }
    if (!names.size) continue
    archive.write(path, xml)
    renamed.set(attribute(tagsOf(xml, 'table')[0] ?? '', 'displayName')?.toLowerCase() ?? '', names)
  }
  if (renamed.size) await renameInFormulas(archive, renamed)
}

/**
 * What is put right below a table belongs to it, as in spreadsheet programs: else its sums leave it out. `before`: the sheet
 * without the changes, since what stood there already is something else.
 */
export async function growTables(
  archive: Archive,
  sheetPath: string,
  before: string,
  values: CellValues,
): Promise<void> {
  const tables = (await archive.relations(sheetPath)).filter(({ type }) => type === 'table')
  if (!tables.length) return
  const filled = new Map<number, number[]>()
  for (const { row, column, content } of cellsOf(before)) {
    if (content && values.has(row)) filled.set(row, [...(filled.get(row) ?? []), column])
  }
  for (const { path } of tables) {
    const xml = await archive.read(path)
    const [tag = ''] = tagsOf(xml, 'table')
    const ref = attribute(tag, 'ref') ?? ''
    const [first, last] = ref.split(':').map(readCellName)
    if (!first || !last || Number(attribute(tag, 'totalsRowCount') ?? 0)) continue
    const isInside = (column: number) => first.column <= column && column <= last.column
    const isAdded = (row: number) =>
      !filled.get(row)?.some(isInside) &&
      [...(values.get(row) ?? [])].some(([column, value]) => isInside(column) && value !== '')
    let { row } = last
    while (isAdded(row + 1)) row++
    if (row === last.row) continue
    const grown = `${cellName(first.row, first.column)}:${cellName(row, last.column)}`
    const pattern = new RegExp(`(<(?:\\w+:)?(?:table|autoFilter)\\s(?:[^>]*\\s)?ref=")${ref}"`, 'g')
    archive.write(
      path,
      xml.replace(pattern, (_, start) => `${start}${grown}"`),
    )
  }
}

async function renameInFormulas(archive: Archive, renamed: Map<string, Map<string, string>>): Promise<void> {
  // All columns are renamed at once, since two may have taken each other's names.
  const rename = (formula: string) =>
    formula.replace(TABLE_REFERENCE, (reference, table: string) => {
      const names = renamed.get(table.toLowerCase())
      return reference.replace(/\[(@?)([^[\]]+)\]/g, (_, row, name) => `[${row}${names?.get(name) ?? name}]`)
    })
  for (const path of archive.paths()) {
    if (!/^xl\/(?:worksheets|tables)\/[^/]+\.xml$/.test(path)) continue
    const part = await archive.read(path)
    const written = part.replace(
      /(<(?:\w+:)?(?:f|calculatedColumnFormula)(?:\s[^>]*)?>)([^<]+)/g,
      (whole, start, formula) => (formula.includes('[') ? start + rename(formula) : whole),
    )
    if (written !== part) archive.write(path, written)
  }
}
