import { openArchive } from './archive.ts'
import { deleteRows } from './delete-rows.ts'
import { createPacker, type PackedSheet } from './packed-sheet.ts'
import { findParts, readSheet } from './read-xlsx.ts'
import { renameTableColumns } from './tables.ts'
import type { ChangedSheet, OpenedWorkbook } from './workbook-request.ts'
import { writeCells } from './write-cells.ts'
import { withoutAttribute } from './xml.ts'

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
  for (const { index, texts } of sheets) {
    const sheet = sheetAt(index)
    if (!texts.size) continue
    archive.write(sheet.path, writeCells(await archive.read(sheet.path), texts))
    await renameTableColumns(archive, sheet, texts)
  }
  for (const { index, deletedRows } of sheets) {
    if (deletedRows.length) await deleteRows(archive, sheetAt(index), deletedRows)
  }
  await calculateOnOpening(archive, parts.path)
  return archive.pack()
}

/**
 * The results that the file holds are those of the old values. The order in which they were calculated goes too: it may
 * name cells that have no formula any more.
 */
async function calculateOnOpening(archive: Awaited<ReturnType<typeof openArchive>>, path: string) {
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

  const chain = (await archive.relations(path)).find(({ type }) => type === 'calcChain')
  if (!chain) return
  archive.remove(chain.path)
  const relations = path.replace(/([^/]+)$/, '_rels/$1.rels')
  const types = '[Content_Types].xml'
  archive.write(
    relations,
    (await archive.read(relations)).replace(/<(\w+:)?Relationship\s[^>]*\/calcChain"[^>]*>/, ''),
  )
  archive.write(types, (await archive.read(types)).replace(/<(\w+:)?Override\s[^>]*calcChain[^>]*>/, ''))
}
