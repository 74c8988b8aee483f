/**
 * Files on their way between here and a server, many pieces at once: one that waits for the answer to the one before
 * makes a distant server fifty times as slow as it is.
 */
import { type Disk, LARGEST_PIECE } from './disk.ts'

/** Beyond this, a longer way only needs more memory. */
const MOST_UNDER_WAY = 16 * LARGEST_PIECE
/** Most files need no more. */
const FIRST_ASKED = 16

/** How many pieces of this size are on their way at the same time. */
export const countAtOnce = (pieceBytes: number) => Math.floor(MOST_UNDER_WAY / pieceBytes)

/** `end` is not part of the range. Goes on to the end of the file: `size` is what it tells, which may be none or outdated. */
export async function* readPieces(
  disk: Disk,
  handle: Buffer,
  { start = 0, end = Number.POSITIVE_INFINITY, size = 0, atOnce = FIRST_ASKED } = {},
): AsyncGenerator<Buffer> {
  const asked: { length: number; piece: Promise<Buffer> }[] = []
  let [position, room] = [start, atOnce]
  while (true) {
    while (asked.length < room && position < end && (!asked.length || !size || position <= size)) {
      const length = Math.min(disk.pieceBytes, end - position)
      const piece = disk.read(handle, position, length, size)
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
    room = Math.min(room + 1, countAtOnce(disk.pieceBytes))
  }
}

/** Pieces of at most so many bytes. The memory of each is free again once as many have followed as `countAtOnce` says. */
export type Content = (pieceBytes: number) => AsyncIterable<Buffer> | Iterable<Buffer>

/** Answers once all is on its way, with what the server has still to confirm. */
export async function sendPieces(
  disk: Disk,
  handle: Buffer,
  content: Content,
  onWritten: (length: number) => void = () => undefined,
): Promise<Promise<void>[]> {
  const underWay: Promise<void>[] = []
  let position = 0
  for await (const piece of content(disk.pieceBytes)) {
    const written = disk.write(handle, piece, position).then(() => onWritten(piece.length))
    written.catch(() => undefined)
    underWay.push(written)
    position += piece.length
    if (underWay.length >= countAtOnce(disk.pieceBytes)) await underWay.shift()
  }
  return underWay
}

export const cutIntoPieces = (whole: Buffer): Content =>
  function* (pieceBytes) {
    for (let from = 0; from < whole.length; from += pieceBytes) yield whole.subarray(from, from + pieceBytes)
  }
