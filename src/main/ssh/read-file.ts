import { takeAtMost } from '../at-most.ts'
import { LARGEST_READ, tooLarge } from '../read-bytes.ts'
import type { Disk } from './disk.ts'
import { lookAt } from './look-at.ts'
import { readPieces } from './pieces.ts'

interface ReadOptions {
  most?: number
  atOnce?: number
  signal?: AbortSignal
  /** Reads to the end, however much is written to the file meanwhile, as to a log. */
  isWhole?: boolean
}

/** Refuses named pipes: reading one may never end, and would hold up all other files. */
export async function* readFile(
  disk: Disk,
  path: string,
  { most, signal, isWhole, ...range }: ReadOptions = {},
): AsyncGenerator<Buffer> {
  // A path that led to a file before is opened while it is looked up again, which saves waiting for one answer of a distant
  // server.
  let opening = disk.seenFiles.has(path) ? disk.open(path, 'r') : undefined
  opening?.catch(() => undefined)
  try {
    const { found } = await lookAt(disk, path)
    if (!found) {
      const missing = new Error(`ENOENT: no such file or directory, stat '${path}'`)
      throw Object.assign(missing, { code: 'ENOENT' })
    }
    if (!found.isFile()) throw new Error(`${path} is not a file.`)
    if (most !== undefined && found.size > most) throw tooLarge(path, most)
    // The file may have grown since its size was read, so the limit lies above that. Without a limit, a server could send
    // for ever.
    const limit = isWhole ? Number.POSITIVE_INFINITY : found.size + LARGEST_READ
    opening ??= disk.open(path, 'r')
    const pieces = readPieces(disk, await opening, { ...range, size: isWhole ? 0 : found.size })
    for await (const piece of takeAtMost(pieces, limit, () => tooLarge(path, limit))) {
      signal?.throwIfAborted()
      yield piece
    }
  } finally {
    opening?.then(disk.close).catch(() => undefined)
  }
}

export async function* readRange(disk: Disk, path: string, range: Parameters<typeof readPieces>[2]) {
  const handle = await disk.open(path, 'r')
  try {
    yield* readPieces(disk, handle, range)
  } finally {
    disk.close(handle).catch(() => undefined)
  }
}
