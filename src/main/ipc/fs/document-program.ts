/** Takes the text out of a Word file, an archive of texts and pictures: plain, as Markdown, or as HTML with the pictures. */
import { readOffice } from '../../../../resources/skills-shared/office-file.mjs'
import { readWord } from '../../../../resources/skills-shared/word-reader.mjs'
import { readBytes } from './read-bytes.ts'
import { answerWith } from './run-program.ts'

/** Word itself opens no larger ones. */
const LARGEST_DOCUMENT = 512 * 1024 * 1024

await answerWith(async ([path = '', form]) => {
  const bytes = await readBytes(path, { most: LARGEST_DOCUMENT })
  // Its macros do not matter to whoever reads it.
  const office = readOffice(bytes, 'This file', 'docx', { isTemplate: true })
  if (form === 'markdown') return readWord(office)
  const { writeHtml, writeText } = await import('./word-html.ts')
  return form === 'html' ? writeHtml(office) : writeText(office)
})
