import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { cutIntoPieces, HASHED_LENGTH } from '#shared/text-pieces.ts'
import { realPath } from '../../real-path.ts'
import { replaceFile } from '../../replace-file.ts'
import { unlessMissing } from '../../unless-missing.ts'
import { keepUnreadable } from './keep-unreadable.ts'
import { readBytes } from './read-bytes.ts'

interface WriteRequest {
  path: string
  content: string
  replaces?: string | undefined
  keeps?: { start: number; end: number } | undefined
  isNew?: boolean | undefined
}

/** Several agents may change one file. Each write waits for the one before, and may ask what that has left. */
const latest = new Map<string, Promise<void>>()

export async function writeText(request: WriteRequest): Promise<void> {
  const file = await realPath(request.path)
  const write = () => writeNow(request)
  const written = latest.get(file)?.then(write, write) ?? write()
  latest.set(file, written)
  try {
    await written
  } finally {
    if (latest.get(file) === written) latest.delete(file)
  }
}

async function writeNow({ path, content, replaces, keeps, isNew }: WriteRequest): Promise<void> {
  if (isNew) return writeFile(path, content, { flag: 'wx' })
  const isCompared = content.includes('\ufffd') || replaces !== undefined || keeps !== undefined
  const old = isCompared ? await readBytes(path).catch(keeps ? undefined : unlessMissing) : null
  const oldText = old?.toString() ?? ''
  if (old && replaces && replaces !== hashText(oldText)) {
    throw Object.assign(new Error(`${path} has changed since it was read.`), { code: 'CHANGED' })
  }
  const text = keeps
    ? oldText.slice(0, keeps.start) + content + oldText.slice(oldText.length - keeps.end)
    : content
  await replaceFile(path, old && text.includes('\ufffd') ? keepUnreadable(text, old) : Buffer.from(text))
}

const hashText = (text: string) =>
  Array.from(cutIntoPieces(text, HASHED_LENGTH), (piece) =>
    createHash('sha256').update(piece).digest('hex'),
  ).join('')
