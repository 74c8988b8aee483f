import { basename } from 'node:path'
import type { DocumentForm } from '#shared/services/file-operations.ts'
import { checkFile, readBytes } from '../../read-bytes.ts'
import { runProgram } from './run-program.ts'

const READER = new URL('./document-program.ts', import.meta.url)

export async function readDocument(
  { path, realPath, as: form = 'text' }: { path: string; realPath?: string; as?: DocumentForm },
  signal: AbortSignal,
): Promise<{ content: string; name: string }> {
  const name = basename(path)
  if (!needsReader(name, form))
    return { content: decodeText(await readBytes(path, { realPath }), name), name }
  await checkFile(realPath ?? path)
  const tooMuch = `${name} is too large to be read as a document.`
  return {
    content: await runProgram(READER, [path, form, ...(realPath ? [realPath] : [])], { signal, tooMuch }),
    name,
  }
}

export const needsReader = (name: string, form?: DocumentForm) =>
  /\.(docx|xlsx)$/i.test(name) || (form === 'pages' && /\.pdf$/i.test(name))

/** PDF and RTF files may hold nothing but letters, and are no texts all the same. */
const MARKUP_OF_PROGRAMS = /^(%PDF-|\{\\rtf)/

/** Fails for anything but a text in UTF-8: models would take the bytes of a picture, or of another encoding, for words. */
export function decodeText(bytes: Buffer, name: string): string {
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    if (!text.includes('\0') && !MARKUP_OF_PROGRAMS.test(text)) return text
  } catch {
    // The error below says what is wrong.
  }
  const error = new Error(
    `${name} is neither a Word document (.docx), a workbook (.xlsx) nor a text in UTF-8.`,
  )
  throw Object.assign(error, { code: 'NOT_TEXT' })
}
