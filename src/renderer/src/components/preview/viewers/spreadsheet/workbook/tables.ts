/** The first row of a table names its columns; both must say the same, or the workbook counts as damaged. */
import type { Archive } from './archive.ts'
import { type CellPlace, readCellName } from './cell-name.ts'
import { type CellValues, plainValue } from './cell-values.ts'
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
  for (const { path, row, column: first, columns } of await findHeaders(archive, sheetPath)) {
    for (const [column, name] of values.get(row) ?? []) {
      const tag = columns[column - first]
      if (tag) await renameColumn(archive, path, tag, String(plainValue(name)))
    }
  }
}

/** Formulas call a column by its name in square brackets. */
async function renameColumn(archive: Archive, tablePath: string, tag: string, name: string): Promise<void> {
  const old = attribute(tag, 'name') ?? ''
  const renamed = tag.replace(/(\sname=")[^"]*/, (_, start) => start + encodeXml(name))
  const xml = await archive.read(tablePath)
  archive.write(
    tablePath,
    xml.replace(tag, () => renamed),
  )
  for (const path of archive.paths()) {
    if (!/^xl\/(?:worksheets|tables)\/[^/]+\.xml$/.test(path)) continue
    const part = await archive.read(path)
    const written = part.replace(
      /(<(?:\w+:)?(?:f|calculatedColumnFormula)(?:\s[^>]*)?>)([^<]+)/g,
      (whole, start, formula) =>
        formula.includes('[')
          ? start +
            formula
              .replaceAll(`[${encodeXml(old)}]`, `[${encodeXml(name)}]`)
              .replaceAll(`[@${encodeXml(old)}]`, `[@${encodeXml(name)}]`)
          : whole,
    )
    if (written !== part) archive.write(path, written)
  }
}
