import { basename, extname } from 'node:path'
import type { DocumentForm } from '#shared/services/file-operations.ts'
import { checkFile, readBytes } from './read-bytes.ts'
import { runProgram } from './run-program.ts'

const WORD_READER = new URL('./document-program.ts', import.meta.url)

export async function readDocument(
  { path, as: form = 'text' }: { path: string; as?: DocumentForm },
  signal: AbortSignal,
): Promise<{ content: string; name: string }> {
  const name = basename(path)
  if (!isWordFile(name)) return { content: decodeText(await readBytes(path), name), name }
  await checkFile(path)
  const tooMuch = `${name} is too large to be read as a document.`
  return { content: await runProgram(WORD_READER, [path, form], { signal, tooMuch }), name }
}

export const isWordFile = (name: string) => extname(name).toLowerCase() === '.docx'

/** These may hold nothing but letters and are no text all the same. */
const MARKUP_OF_PROGRAMS = /^(%PDF-|\{\\rtf)/

/** Whatever reads a document would take the bytes of a picture, or of another encoding, for its words. */
export function decodeText(bytes: Buffer, name: string): string {
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    if (!text.includes('\0') && !MARKUP_OF_PROGRAMS.test(text)) return text
  } catch {
    // Told below.
  }
  const error = new Error(`${name} is neither a Word document (.docx) nor a text in UTF-8.`)
  throw Object.assign(error, { code: 'NOT_TEXT' })
}
