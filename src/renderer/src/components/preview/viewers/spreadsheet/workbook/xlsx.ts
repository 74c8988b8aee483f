import { type Archive, damaged, openArchive } from './archive.ts'
import { deleteRows } from './delete-rows.ts'
import { createPacker, type PackedSheet } from './packed-sheet.ts'
import { findParts, readSheet, type SheetPart, type WorkbookParts } from './read-xlsx.ts'
import { createStyles } from './styles.ts'
import { renameTableColumns } from './tables.ts'
import type { ChangedSheet, OpenedWorkbook } from './workbook-request.ts'
import { writeCells } from './write-cells.ts'
import { withoutAttribute } from './xml.ts'

async function openXlsx(bytes: ArrayBuffer) {
  const archive = await openArchive(bytes)
  const parts = await findParts(archive)
  if (!parts) throw damaged('This file is not a workbook.')
  const sheetAt = (index: number) => {
    const sheet = parts.sheets[index]
    if (!sheet) throw new Error('The workbook has no such sheet.')
    return sheet
  }
  return { archive, parts, sheetAt }
}

export async function readXlsx(bytes: ArrayBuffer): Promise<OpenedWorkbook> {
  const { archive, parts } = await openXlsx(bytes)
  const [first] = parts.sheets
  return {
    sheetNames: parts.sheets.map(({ name }) => name),
    editing: 'all',
    firstSheet: first ? await readSheet(archive, parts, first) : createPacker().pack(),
  }
}

export async function readXlsxSheet(bytes: ArrayBuffer, index: number): Promise<PackedSheet> {
  const { archive, parts, sheetAt } = await openXlsx(bytes)
  return readSheet(archive, parts, sheetAt(index))
}

export async function saveXlsx(bytes: ArrayBuffer, sheets: ChangedSheet[]): Promise<string> {
  const { archive, parts, sheetAt } = await openXlsx(bytes)
  const styles = createStyles(parts.stylesPath ? await archive.read(parts.stylesPath) : '')
  let isFormulaGone = false
  for (const change of sheets) {
    const { path } = sheetAt(change.index)
    if (!change.values.size) continue
    const before = await archive.read(path)
    const after = writeCells(before, change, styles)
    archive.write(path, after)
    isFormulaGone ||= countFormulas(after) < countFormulas(before)
    await renameTableColumns(archive, path, change.values)
  }
  const longerStyles = styles.write()
  if (parts.stylesPath && longerStyles) archive.write(parts.stylesPath, longerStyles)
  for (const { index, deletedRows } of sheets) {
    if (!deletedRows.length) continue
    await deleteRows(archive, sheetAt(index), deletedRows)
    isFormulaGone = true
  }
  await calculateOnOpening(archive, parts, isFormulaGone)
  return archive.pack()
}

const countFormulas = (sheet: string) => sheet.match(/<(?:\w+:)?f[\s/>]/g)?.length ?? 0

/** The results that the file holds are those of the old values. */
async function calculateOnOpening(archive: Archive, { path, sheets }: WorkbookParts, isFormulaGone: boolean) {
  const chain = (await archive.relations(path)).find(({ type }) => type === 'calcChain')
  if (!chain && !isFormulaGone && !(await hasFormulas(archive, sheets))) return
  const xml = await archive.read(path)
  const settings = /<(\w+:)?calcPr(?=[\s/>])([^>]*?)(\/?>)/.exec(xml)
  const next = settings
    ? xml.replace(
        settings[0],
        `<${settings[1] ?? ''}calcPr${withoutAttribute(settings[2] ?? '', 'fullCalcOnLoad')} fullCalcOnLoad="1"${settings[3]}`,
      )
    : xml.replace(
        /<\/(\w+:)?sheets>(?:\s*<(\w+:)?(functionGroups|externalReferences|definedNames)[\s>][\s\S]*?<\/(\w+:)?\3>)*/,
        (before, prefix = '') => `${before}<${prefix}calcPr fullCalcOnLoad="1"/>`,
      )
  archive.write(path, next)
  if (chain && isFormulaGone) await removeOrder(archive, path, chain.path)
}

async function hasFormulas(archive: Archive, sheets: SheetPart[]): Promise<boolean> {
  for (const { path } of sheets) if (countFormulas(await archive.read(path))) return true
  return false
}

/** The order in which formulas were calculated names cells that have none any more. It may be missing. */
async function removeOrder(archive: Archive, workbookPath: string, path: string) {
  archive.remove(path)
  const relations = workbookPath.replace(/([^/]+)$/, '_rels/$1.rels')
  const types = '[Content_Types].xml'
  archive.write(
    relations,
    (await archive.read(relations)).replace(/<(\w+:)?Relationship\s[^>]*\/calcChain"[^>]*>/, ''),
  )
  archive.write(types, (await archive.read(types)).replace(/<(\w+:)?Override\s[^>]*calcChain[^>]*>/, ''))
}
