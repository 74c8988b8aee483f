import { constants, type Stats } from 'node:fs'
import { open, stat } from 'node:fs/promises'
import { readAtMost, takeAtMost } from '../../at-most.ts'
import { checkPlace } from '../../real-path.ts'

const MB = 1024 * 1024
/** On its way to the page a file stands several times in the memory of both sides. */
export const LARGEST_READ = 100 * MB
const PIECE_BYTES = 256 * 1024

const { O_RDONLY, O_NONBLOCK = 0 } = constants

interface ReadOptions {
  /** Where links led when the path was checked. What is read is the file there, or nothing. */
  realPath?: string | undefined
  signal?: AbortSignal
}

/** All of a file that has no more bytes than these. */
export const readBytes = (
  path: string,
  { most = LARGEST_READ, ...options }: ReadOptions & { most?: number | undefined } = {},
): Promise<Buffer<ArrayBuffer>> =>
  readAtMost(readPieces(path, { most, ...options }), most, () => tooLarge(path, most))

/**
 * A file of any length, piece by piece. Named pipes and devices are refused: reading one may never end, and each would
 * hold up one of the four threads that serve all files.
 */
export async function* readPieces(
  path: string,
  { most, realPath, signal }: ReadOptions & { most?: number } = {},
): AsyncGenerator<Buffer> {
  // Whoever writes into a pipe notices that it was opened.
  await checkFile(realPath ?? path)
  const file = await open(realPath ?? path, O_RDONLY | O_NONBLOCK)
  try {
    // By now the path may have led to something else.
    const size = sizeOf(path, await file.stat())
    if (realPath !== undefined) await checkPlace(file, realPath)
    if (most !== undefined && size > most) throw tooLarge(path, most)
    const pieces = file.createReadStream({ highWaterMark: PIECE_BYTES, ...(signal && { signal }) })
    const limit = mostToExpect(size)
    yield* takeAtMost(pieces, limit, () => tooLarge(path, limit))
  } finally {
    await file.close()
  }
}

export const checkFile = async (path: string) => void sizeOf(path, await stat(path))

function sizeOf(path: string, found: Stats): number {
  if (!found.isFile()) throw new Error(`${path} is not a file.`)
  return found.size
}

/** Some files tell no size, and others grow while they are read. */
export const mostToExpect = (size: number): number => size + LARGEST_READ

export function tooLarge(path: string, most: number): Error {
  const limit = most < MB ? `${most / 1024} KB` : `${Math.round(most / MB)} MB`
  const error = new Error(`${path} is too large: no more than ${limit} can be read at once.`)
  return Object.assign(error, { code: 'EFBIG' })
}
