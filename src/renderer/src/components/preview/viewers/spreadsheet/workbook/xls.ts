/** Workbooks of the older kind, and whatever else programs give their ending to: tables of HTML, plain text. */
import { CFB, read, set_cptable, type WorkBook } from '@e965/xlsx'
import * as codePages from '@e965/xlsx/dist/cpexcel.full.mjs'
import { decodeText } from '#shared/decode-text.ts'
import { createPacker, type PackedSheet } from './packed-sheet.ts'
import type { ChangedSheet, OpenedWorkbook } from './workbook-request.ts'
import { canWrite, hasObjects, writeXlsCells } from './xls-records.ts'

// Texts from before Unicode, such as Chinese ones of 1995.
set_cptable(codePages)

const ERRORS: Record<number, string> = {
  0: '#NULL!',
  7: '#DIV/0!',
  15: '#VALUE!',
  23: '#REF!',
  29: '#NAME?',
  36: '#NUM!',
  42: '#N/A',
}

export function readXls(bytes: ArrayBuffer): OpenedWorkbook {
  const book = readBook(bytes, 0)
  const stream = findStream(bytes)?.content
  const canBeWritten = stream !== undefined && canWrite(stream.subarray(0, 1024))
  return {
    sheetNames: book.SheetNames,
    editing: canBeWritten ? 'cells' : 'none',
    firstSheet: packSheet(book, 0, stream),
  }
}

export const readXlsSheet = (bytes: ArrayBuffer, index: number) =>
  packSheet(readBook(bytes, index), index, findStream(bytes)?.content)

/** With the cells of one sheet. */
function readBook(bytes: ArrayBuffer, index: number): WorkBook {
  // Tables that web systems give this ending to, in the encoding of their country.
  const text = decodeText(bytes)?.text
  return read(text ?? bytes, {
    type: text === undefined ? 'array' : 'string',
    dense: true,
    sheets: index,
    cellText: false,
    cellNF: true,
    cellHTML: false,
  })
}

/** By their codes, which the package gives for them: they depend on the country. */
const LOCAL_FORMATS = new Map([
  ['m/d/yy', 14],
  ['m/d/yy h:mm', 22],
])

function packSheet(
  { SheetNames, Sheets, Workbook }: WorkBook,
  index: number,
  stream: Uint8Array | undefined,
): PackedSheet {
  const packer = createPacker()
  // Sparse lists: a cell far away does not fill them.
  Sheets[SheetNames[index] ?? '']?.['!data']?.forEach((row, rowIndex) => {
    row?.forEach((cell, column) => {
      if (cell?.v === undefined) return
      const { t, v, f, z = 0 } = cell
      const text = t === 'e' ? (ERRORS[Number(v)] ?? '#N/A') : t === 'b' ? String(v).toUpperCase() : String(v)
      const kind = {
        format: LOCAL_FORMATS.get(String(z)) ?? z,
        isText: t !== 'n',
        keepsText: t === 's' && !f,
      }
      packer.addCell(rowIndex, column, packer.addText(text), kind)
    })
  })
  return packer.pack({
    isFrom1904: Workbook?.WBProps?.date1904 ?? false,
    hasMore: stream !== undefined && hasObjects(stream, index),
  })
}

export function saveXls(bytes: ArrayBuffer, sheets: ChangedSheet[]): string {
  const found = findStream(bytes)
  if (!found) throw new Error('This file can only be read.')
  found.content = writeXlsCells(found.content, sheets)
  found.size = found.content.length
  return CFB.write(found.container, { type: 'base64' }) as string
}

/** Its records lie in a stream of a container. */
function findStream(bytes: ArrayBuffer) {
  const data = new Uint8Array(bytes)
  if (data[0] !== 0xd0 || data[1] !== 0xcf) return undefined
  const container = CFB.read(data, { type: 'buffer' })
  const entry = CFB.find(container, 'Workbook')
  return entry && Object.assign(entry, { container, content: Uint8Array.from(entry.content) })
}
