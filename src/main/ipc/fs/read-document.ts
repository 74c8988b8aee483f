import { basename, extname } from 'node:path'
import { readBytes } from './read-bytes.ts'
import { runWorker } from './run-worker.ts'

/** The plain text of a document, be it a Word file or text already. */
export async function readDocument(
  { path }: { path: string },
  signal: AbortSignal,
): Promise<{ content: string; name: string }> {
  const name = basename(path)
  if (extname(path).toLowerCase() !== '.docx') return { content: (await readBytes(path)).toString(), name }
  // A long document takes seconds to unpack, which the host does not have.
  const [content] = await runWorker<string>(
    new URL('./document-worker.ts', import.meta.url),
    { path },
    { signal },
  )
  if (content === undefined) throw new Error(`${name} takes too long to read.`)
  return { content, name }
}
