/** Takes the text out of a Word file, a workbook or a PDF. */
import { basename, extname } from 'node:path'
import { readOffice } from '../../../../resources/skills-shared/office-file.mjs'
import { readWord } from '../../../../resources/skills-shared/word-reader.mjs'
import { writeSheets } from '../../../../resources/skills-shared/workbook.mjs'
import { readBytes } from '../../read-bytes.ts'
import { answerWith } from './run-program.ts'

/** Word itself opens no larger documents. */
const LARGEST_DOCUMENT = 512 * 1024 * 1024
/**
 * Limits what a PDF holds once it is unpacked, since a few of its bytes can stand for any number. Nobody reads through more
 * in the time that there is.
 */
const LARGEST_CONTENT = 512 * 1024 * 1024
const NOTHING_TO_READ = '[No text can be read on this page, such as on a scanned one]'

await answerWith(async ([path = '', form, realPath]) => {
  const bytes = await readBytes(path, { most: LARGEST_DOCUMENT, realPath })
  const kind = extname(path).slice(1).toLowerCase()
  if (kind === 'pdf') return writePages(bytes, basename(path))
  // `isTemplate` also takes documents with macros, which do not matter to whoever reads the text.
  const office = readOffice(bytes, 'This file', kind, { isTemplate: true })
  if (kind === 'xlsx') return writeSheets(office)
  if (form === 'markdown') return readWord(office)
  const { writeHtml, writeText } = await import('./word-html.ts')
  return form === 'html' ? writeHtml(office) : writeText(office)
})

async function writePages(bytes: Buffer, name: string): Promise<string> {
  const { readPdf } = await import('../../../../resources/skills-shared/pdf-file.mjs')
  const { readPageText } = await import('../../../../resources/skills-shared/pdf-text.mjs')
  const pdf = readPdf(bytes, name, LARGEST_CONTENT)
  // `isSorted` puts the texts of a page into lines, so that a price stands beside what it is for.
  const texts = pdf.pages.map((page) => readPageText(pdf, page, { isSorted: true }).trim())
  return texts.map((text, index) => `--- Page ${index + 1} ---\n${text || NOTHING_TO_READ}`).join('\n\n')
}
