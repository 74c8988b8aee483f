/** Takes the text out of a Word file or a workbook, archives of texts and pictures. */
import { extname } from 'node:path'
import { readOffice } from '../../../../resources/skills-shared/office-file.mjs'
import { readWord } from '../../../../resources/skills-shared/word-reader.mjs'
import { writeSheets } from '../../../../resources/skills-shared/workbook.mjs'
import { readBytes } from '../../read-bytes.ts'
import { answerWith } from './run-program.ts'

/** Word itself opens no larger ones. */
const LARGEST_DOCUMENT = 512 * 1024 * 1024

await answerWith(async ([path = '', form, realPath]) => {
  const bytes = await readBytes(path, { most: LARGEST_DOCUMENT, realPath })
  const kind = extname(path).slice(1).toLowerCase()
  // Its macros do not matter to whoever reads it.
  const office = readOffice(bytes, 'This file', kind, { isTemplate: true })
  if (kind === 'xlsx') return writeSheets(office)
  if (form === 'markdown') return readWord(office)
  const { writeHtml, writeText } = await import('./word-html.ts')
  return form === 'html' ? writeHtml(office) : writeText(office)
})
