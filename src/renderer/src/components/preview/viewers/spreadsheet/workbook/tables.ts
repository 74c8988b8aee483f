/** The first row of a table names its columns; both must say the same, or the workbook counts as damaged. */
import type { Archive } from './archive.ts'
import { readCellName } from './cell-name.ts'
import type { SheetPart } from './read-xlsx.ts'
import type { CellTexts } from './write-cells.ts'
import { attribute, encodeXml, tagsOf } from './xml.ts'

export async function renameTableColumns(
  archive: Archive,
  sheet: SheetPart,
  texts: CellTexts,
): Promise<void> {
  for (const { type, path } of await archive.relations(sheet.path)) {
    if (type !== 'table') continue
    const xml = await archive.read(path)
    const [table = ''] = tagsOf(xml, 'table')
    const first = readCellName(attribute(table, 'ref')?.split(':')[0] ?? '')
    if (!first || attribute(table, 'headerRowCount') === '0') continue
    const columns = tagsOf(xml, 'tableColumn')
    for (const [column, text] of texts.get(first.row) ?? []) {
      const tag = columns[column - first.column]
      if (tag) await renameColumn(archive, path, tag, text)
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
