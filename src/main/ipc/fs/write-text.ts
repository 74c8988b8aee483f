import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { realPath } from '../../real-path.ts'
import { replaceFile } from '../../replace-file.ts'
import { keepUnreadable } from './keep-unreadable.ts'
import { readBytes } from './read-bytes.ts'

interface WriteRequest {
  path: string
  content: string
  replaces?: string | undefined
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

async function writeNow({ path, content, replaces, isNew }: WriteRequest): Promise<void> {
  if (isNew) return writeFile(path, content, { flag: 'wx' })
  const isPartUnreadable = content.includes('\ufffd')
  const old = isPartUnreadable || replaces ? await readBytes(path).catch(unlessMissing) : null
  if (old && replaces && replaces !== createHash('sha256').update(old.toString()).digest('hex')) {
    throw Object.assign(new Error(`${path} has changed since it was read.`), { code: 'CHANGED' })
  }
  await replaceFile(path, old && isPartUnreadable ? keepUnreadable(content, old) : Buffer.from(content))
}

function unlessMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT') return null
  throw error
}
