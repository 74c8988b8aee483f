import { takeAtMost } from '../at-most.ts'
import { mostToExpect, tooLarge } from '../ipc/fs/read-bytes.ts'
import type { Disk } from './disk.ts'
import { readPieces } from './pieces.ts'

/** Refuses named pipes: reading one may never end, and would hold up all other files. */
export async function* readFile(
  disk: Disk,
  path: string,
  { most, ...range }: { most?: number; atOnce?: number } = {},
): AsyncGenerator<Buffer> {
  const found = await disk.stat(path)
  if (!found.isFile()) throw new Error(`${path} is not a file.`)
  if (most !== undefined && found.size > most) throw tooLarge(path, most)
  const limit = mostToExpect(found.size)
  yield* takeAtMost(readRange(disk, path, range), limit, () => tooLarge(path, limit))
}

export async function* readRange(disk: Disk, path: string, range: Parameters<typeof readPieces>[2]) {
  const handle = await disk.open(path, 'r')
  try {
    yield* readPieces(disk, handle, range)
  } finally {
    disk.close(handle).catch(() => undefined)
  }
}
