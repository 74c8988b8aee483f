import { constants, type Stats } from 'node:fs'
import { type FileHandle, open, stat } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { createTurns } from '#shared/in-turn.ts'
import { readAtMost, takeAtMost } from './at-most.ts'
import { checkPlace } from './real-path.ts'

const MB = 1024 * 1024
/** On its way to the page a file stands several times in the memory of both sides. */
export const LARGEST_READ = 50 * MB
const PIECE_BYTES = 256 * 1024

const { O_RDONLY, O_NONBLOCK = 0 } = constants

interface ReadOptions {
  /** Where the path led when it was checked, with all links followed. Reading fails when it leads elsewhere by now. */
  realPath?: string | undefined
  signal?: AbortSignal
}

export interface WholeRead extends ReadOptions {
  most?: number | undefined
  /** Settles once the page has what was read for it before. */
  whenTaken?: (() => Promise<void>) | undefined
}

/** Larger files are read one after the other: several at once would take a gigabyte of memory until the page has them. */
const SMALL = 16 * MB
const inTurn = createTurns()

/** Reads a whole file, and fails when it has more bytes than `most`. */
export async function readBytes(
  path: string,
  { most = LARGEST_READ, whenTaken, ...options }: WholeRead = {},
): Promise<Buffer<ArrayBuffer>> {
  const read = () => readAtMost(readPieces(path, { most, ...options }), most, () => tooLarge(path, most))
  const isSmall = most <= SMALL || (await stat(options.realPath ?? path)).size <= SMALL
  if (isSmall) return read()
  return inTurn('large', async () => {
    // One turn later, the previous file is on its way to the page, and `whenTaken` waits for it.
    await nextTurn()
    await whenTaken?.()
    return read()
  })
}

export const readUtf8 = async (path: string, most?: number): Promise<string> =>
  (await readBytes(path, { most })).toString()

/** A file of any length, piece by piece, or in one piece where `most` limits it. */
export async function* readPieces(
  path: string,
  { most, realPath, signal }: ReadOptions & { most?: number } = {},
): AsyncGenerator<Buffer> {
  const { file, size } = await openFile(path, realPath)
  try {
    if (most !== undefined && size > most) throw tooLarge(path, most)
    // Reads no more than the file held when it was opened: what is added meanwhile comes with the next read. Files that tell
    // no size may have no end, so they get a limit.
    const limit = size || SMALL
    const pieces = readOn(file, size, most ?? PIECE_BYTES)
    for await (const piece of takeAtMost(pieces, limit, () => tooLarge(path, limit))) {
      signal?.throwIfAborted()
      yield piece
    }
  } finally {
    await file.close()
  }
}

async function* readOn(file: FileHandle, size: number, longest: number): AsyncGenerator<Buffer> {
  for (let done = 0; !size || done < size; ) {
    const piece = Buffer.allocUnsafeSlow(size ? Math.min(size - done, longest) : PIECE_BYTES)
    const { bytesRead } = await file.read(piece, 0, piece.length, null)
    if (!bytesRead) return
    done += bytesRead
    // A short piece is copied, since a part of the buffer would keep the whole buffer in memory.
    yield bytesRead < piece.length ? Buffer.from(piece.subarray(0, bytesRead)) : piece
  }
}

/**
 * Named pipes and devices are refused: reading one may never end, and each would hold up one of the four threads that
 * serve all files.
 */
export async function openFile(path: string, realPath?: string): Promise<{ file: FileHandle; size: number }> {
  // The path is checked before it is opened, since whoever writes into a named pipe would notice the opening.
  await checkFile(realPath ?? path)
  const file = await open(realPath ?? path, O_RDONLY | O_NONBLOCK)
  try {
    // The path may lead to something else by now, so the open file counts.
    const size = sizeOf(path, await file.stat())
    if (realPath !== undefined) await checkPlace(file, realPath)
    return { file, size }
  } catch (error) {
    await file.close()
    throw error
  }
}

export const checkFile = async (path: string) => void sizeOf(path, await stat(path))

function sizeOf(path: string, found: Stats): number {
  if (!found.isFile()) throw new Error(`${path} is not a file.`)
  return found.size
}

export function tooLarge(path: string, most: number): Error {
  const limit = most < MB ? `${most / 1024} KB` : `${Math.round(most / MB)} MB`
  const error = new Error(`${path} is too large: no more than ${limit} can be read at once.`)
  return Object.assign(error, { code: 'EFBIG' })
}
