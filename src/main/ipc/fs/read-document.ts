import { basename, extname } from 'node:path'
import { readBytes, sizeOfFile } from './read-bytes.ts'
import { runProgram } from './run-program.ts'

const WORD_READER = new URL('./document-program.ts', import.meta.url)

export async function readDocument(
  { path, asHtml }: { path: string; asHtml?: boolean },
  signal: AbortSignal,
): Promise<{ content: string; name: string }> {
  const name = basename(path)
  if (extname(path).toLowerCase() !== '.docx') return { content: (await readBytes(path)).toString(), name }
  await sizeOfFile(path)
  const tooMuch = `${name} is too large to be read as a document.`
  return {
    content: await runProgram(WORD_READER, [path, asHtml ? 'html' : 'text'], { signal, tooMuch }),
    name,
  }
}
