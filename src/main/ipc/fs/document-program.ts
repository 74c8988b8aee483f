/** Takes the text out of a Word file, an archive of texts and pictures: plain, or as HTML with the pictures. */
import { readFile } from 'node:fs/promises'
import JSZip from 'jszip'
import mammoth from 'mammoth'
import { answerWith } from './run-program.ts'

/**
 * Pictures are as large in the archive as outside, so what comes on top of its own size is text. The longest books
 * have a tenth of this; a megabyte of nothing may unpack to a thousand.
 */
const LARGEST_TEXT = 100 * 1024 * 1024

await answerWith(async ([path = '', form]) => {
  const buffer = await readFile(path)
  await checkContent(buffer)
  return (await (form === 'html' ? mammoth.convertToHtml : mammoth.extractRawText)({ buffer })).value
})

/** Counts what really comes out, since an archive may say anything about it. */
async function checkContent(archive: Buffer): Promise<void> {
  const { files } = await JSZip.loadAsync(archive).catch((error) => {
    // The package's own words are for developers.
    throw new Error('This file is damaged, or it is no Word document.', { cause: error })
  })
  let room = archive.length + LARGEST_TEXT
  for (const file of Object.values(files)) {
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
}
