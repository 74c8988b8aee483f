import { type Archive, openArchive, relationsPath } from './archive.ts'
import { renewResults } from './calculate-xlsx.ts'
import { deleteRows } from './delete-rows.ts'
import { createPacker, type PackedSheet } from './packed-sheet.ts'
import { findParts, readSheet, type SheetPart, type WorkbookParts } from './read-xlsx.ts'
import type { OnStep, Results } from './results.ts'
import { createStyles } from './styles.ts'
import { growTables, renameTableColumns } from './tables.ts'
import type { ChangedSheet, OpenedWorkbook, SavedWorkbook } from './workbook-request.ts'
import { writeCells } from './write-cells.ts'
import { attribute, withoutAttribute } from './xml.ts'

/** How long a workbook that nobody has calculated is calculated before it is shown as it is. */
const LONGEST_CALCULATION_MS = 5000

/** The relation of a digital signature. That says what each part held, which is no longer true of a changed file. */
const SIGNATURE = 'origin'

async function openXlsx(bytes: ArrayBuffer) {
  const archive = await openArchive(bytes)
  const parts = await findParts(archive)
  if (!parts) throw new Error('This file is not a workbook.')
  const sheetAt = (index: number) => {
    const sheet = parts.sheets[index]
    if (!sheet) throw new Error('The workbook has no such sheet.')
    return sheet
  }
  return { archive, parts, sheetAt }
}

export async function readXlsx(bytes: ArrayBuffer, onStep?: OnStep): Promise<OpenedWorkbook> {
  const { archive, parts } = await openXlsx(bytes)
  const [first] = parts.sheets
  return {
    sheetNames: parts.sheets.map(({ name }) => name),
    editing: 'all',
    isSigned: (await archive.relations('')).some(({ type }) => type === SIGNATURE),
    firstSheet: first ? await showSheet(bytes, archive, parts, first, onStep) : createPacker().pack(),
  }
}

export async function readXlsxSheet(
  bytes: ArrayBuffer,
  index: number,
  onStep?: OnStep,
): Promise<PackedSheet> {
  const { archive, parts, sheetAt } = await openXlsx(bytes)
  return showSheet(bytes, archive, parts, sheetAt(index), onStep)
}

async function showSheet(
  bytes: ArrayBuffer,
  archive: Archive,
  parts: WorkbookParts,
  sheet: SheetPart,
  onStep: OnStep | undefined,
): Promise<PackedSheet> {
  const xml = await archive.read(sheet.path)
  const calculated = parts.isUncalculated(xml) ? await calculateSheet(bytes, parts, sheet, onStep) : undefined
  return calculated ?? readSheet(archive, parts, sheet, xml)
}

/**
 * Answers nothing where the results can't be had, or not soon enough. The archive is another one, since the first must stay as
 * it was, with room to read on.
 */
async function calculateSheet(
  bytes: ArrayBuffer,
  parts: WorkbookParts,
  sheet: SheetPart,
  onStep: OnStep | undefined,
): Promise<PackedSheet | undefined> {
  const end = performance.now() + LONGEST_CALCULATION_MS
  try {
    const archive = await openArchive(bytes)
    await renewResults(archive, parts, [], () => {
      onStep?.()
      if (performance.now() > end) throw new Error('This workbook takes too long to calculate.')
    })
    return await readSheet(archive, parts, sheet, await archive.read(sheet.path))
  } catch {
    return undefined
  }
}

export async function saveXlsx(
  bytes: ArrayBuffer,
  sheets: ChangedSheet[],
  onStep?: OnStep,
): Promise<SavedWorkbook> {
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
    await growTables(archive, path, before, change.values)
  }
  const longerStyles = styles.write()
  if (parts.stylesPath && longerStyles) archive.write(parts.stylesPath, longerStyles)
  for (const { index, deletedRows } of sheets) {
    if (!deletedRows.length) continue
    await deleteRows(archive, sheetAt(index), deletedRows)
    isFormulaGone = true
  }
  if ((await archive.relations('')).some(({ type }) => type === SIGNATURE))
    await removeParts(archive, '', SIGNATURE)
  const hasResults = await calculateOnOpening(archive, parts, isFormulaGone)
  const results: Results = hasResults ? await renewResults(archive, parts, sheets, onStep) : new Map()
  return { data: await archive.pack(onStep), results }
}

const countFormulas = (sheet: string) => sheet.match(/<(?:\w+:)?f[\s/>]/g)?.length ?? 0

/**
 * Has the next program calculate all formulas when it opens the file, since it may know functions that are not calculated
 * here. Answers whether there are formulas at all.
 */
async function calculateOnOpening(
  archive: Archive,
  { path, sheets }: WorkbookParts,
  isFormulaGone: boolean,
): Promise<boolean> {
  const chain = (await archive.relations(path)).find(({ type }) => type === 'calcChain')
  if (!chain && !isFormulaGone && !(await hasFormulas(archive, sheets))) return false
  const xml = await archive.read(path)
  const settings = /<(\w+:)?calcPr(?=[\s/>])([^>]*?)(\/?>)/.exec(xml)
  // With the number of a program that doesn't calculate, true zeros would count as missing results.
  const others = ['fullCalcOnLoad', 'calcId'].reduce(withoutAttribute, settings?.[2] ?? '')
  const next = settings
    ? xml.replace(settings[0], `<${settings[1] ?? ''}calcPr${others} fullCalcOnLoad="1"${settings[3]}`)
    : xml.replace(
        /<\/(\w+:)?sheets>(?:\s*<(\w+:)?(functionGroups|externalReferences|definedNames)[\s>][\s\S]*?<\/(\w+:)?\3>)*/,
        (before, prefix = '') => `${before}<${prefix}calcPr fullCalcOnLoad="1"/>`,
      )
  archive.write(path, next)
  // The `calcChain` part lists the cells with formulas, some of which have none any more. Files may do without it.
  if (chain && isFormulaGone) await removeParts(archive, path, 'calcChain')
  return true
}

async function hasFormulas(archive: Archive, sheets: SheetPart[]): Promise<boolean> {
  for (const { path } of sheets) if (countFormulas(await archive.read(path))) return true
  return false
}

/** Takes out what a part refers to by this type of relation, with all that it refers to in turn. */
async function removeParts(archive: Archive, from: string, type: string): Promise<void> {
  const gone = (await archive.relations(from)).filter((relation) => relation.type === type)
  for (const { path } of gone) {
    for (const inner of await archive.relations(path)) await removeParts(archive, path, inner.type)
    archive.remove(path)
    const types = '[Content_Types].xml'
    const left = (await archive.read(types)).replace(/<(?:\w+:)?Override(?=\s)([^>]*)>/g, (whole, tag) =>
      attribute(tag, 'PartName') === `/${path}` ? '' : whole,
    )
    archive.write(types, left)
  }
  const list = relationsPath(from)
  const relations = new RegExp(`<(?:\\w+:)?Relationship\\s[^>]*/${type}"[^>]*>`, 'g')
  const left = (await archive.read(list)).replace(relations, '')
  if (from && !/<(?:\w+:)?Relationship\s/.test(left)) archive.remove(list)
  else archive.write(list, left)
}
