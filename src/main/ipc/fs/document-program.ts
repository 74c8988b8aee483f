/** Takes the text out of a Word file, an archive of texts and pictures: plain, as Markdown, or as HTML with the pictures. */
import { readFile } from 'node:fs/promises'
import JSZip from 'jszip'
import mammoth from 'mammoth'
import { answerWith } from './run-program.ts'
import { partLists, type WordDocument, writeMarkdown } from './word-markdown.ts'

/**
 * Pictures are as large in the archive as outside, so what comes on top of its own size is text. The longest books
 * have a tenth of this; a megabyte of nothing may unpack to a thousand.
 */
const LARGEST_TEXT = 100 * 1024 * 1024

await answerWith(async ([path = '', form]) => {
  const buffer = await readFile(path)
  const archive = await openArchive(buffer)
  if (form === 'markdown') return convertToMarkdown(buffer, archive)
  return (await (form === 'html' ? mammoth.convertToHtml : mammoth.extractRawText)({ buffer })).value
})

async function convertToMarkdown(buffer: Buffer, archive: JSZip): Promise<string> {
  const part = 'word/numbering.xml'
  const numbering = (await archive.file(part)?.async('string')) ?? ''
  const parted = partLists(numbering)
  if (parted !== numbering) archive.file(part, parted)
  let markdown = ''
  const transformDocument = (document: WordDocument) => {
    markdown = writeMarkdown(document)
    // Nobody needs the HTML, least of all with the pictures.
    return { ...document, children: [] }
  }
  const input = parted === numbering ? buffer : await archive.generateAsync({ type: 'nodebuffer' })
  await mammoth.convertToHtml({ buffer: input }, { transformDocument })
  return markdown
}

/** Counts what really comes out, since an archive may say anything about it. */
async function openArchive(bytes: Buffer): Promise<JSZip> {
  const archive = await JSZip.loadAsync(bytes).catch((error) => {
    // The package's own words are for developers.
    throw new Error('This file is damaged, or it is no Word document.', { cause: error })
  })
  let room = bytes.length + LARGEST_TEXT
  for (const file of Object.values(archive.files)) {
    await new Promise<void>((resolve, reject) => {
      const content = file.nodeStream()
      content.on('data', (piece: Buffer) => {
        room -= piece.length
        if (room >= 0) return
        content.pause()
        reject(new Error('This document is too large: it unpacks to more than 100 MB of text.'))
      })
      content.on('end', resolve).on('error', reject)
    })
  }
  return archive
}
