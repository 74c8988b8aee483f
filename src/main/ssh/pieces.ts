/**
 * Files on their way between here and a server, many pieces at once: one that waits for the answer to the one before
 * makes a distant server fifty times as slow as it is.
 */
import type { Disk } from './disk.ts'

/** As much as common servers take at once. */
export const PIECE_BYTES = 255 * 1024
const AT_ONCE = 16

/** `end` is not part of the range. Goes on to the end of the file, which may tell no size. */
export async function* readPieces(
  disk: Disk,
  handle: Buffer,
  { start = 0, end = Number.POSITIVE_INFINITY, atOnce = AT_ONCE } = {},
): AsyncGenerator<Buffer> {
  const asked: { length: number; piece: Promise<Buffer> }[] = []
  let position = start
  while (true) {
    while (asked.length < atOnce && position < end) {
      const length = Math.min(PIECE_BYTES, end - position)
      const piece = disk.read(handle, position, length)
      // Whoever stops at a failure never comes to the ones behind it.
      piece.catch(() => undefined)
      asked.push({ length, piece })
      position += length
    }
    const next = asked.shift()
    if (!next) return
    const piece = await next.piece
    if (piece.length) yield piece
    if (piece.length < next.length) return
  }
}

export async function writePieces(
  disk: Disk,
  handle: Buffer,
  pieces: AsyncIterable<Buffer> | Iterable<Buffer>,
  onWritten: (length: number) => void = () => undefined,
): Promise<void> {
  const underWay = new Set<Promise<void>>()
  let position = 0
  for await (const piece of pieces) {
    const written: Promise<void> = disk.write(handle, piece, position).then(() => {
      underWay.delete(written)
      onWritten(piece.length)
    })
    written.catch(() => undefined)
    underWay.add(written)
    position += piece.length
    if (underWay.size >= AT_ONCE) await Promise.race(underWay)
  }
  await Promise.all(underWay)
}
