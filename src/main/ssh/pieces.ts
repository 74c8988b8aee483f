/**
 * Moves files between here and a server with many pieces under way at once: waiting for each answer before the next piece
 * would make a distant server fifty times as slow.
 */
import { type Disk, LARGEST_PIECE } from './disk.ts'

/** In bytes. Even for a distant server, more than this only takes more memory. */
const MOST_UNDER_WAY = 16 * LARGEST_PIECE
/** Pieces that are asked for at once at the beginning, which is enough for most files. */
const FIRST_ASKED = 16

/** How many pieces of this size are on their way at the same time. */
export const countAtOnce = (pieceBytes: number) => Math.floor(MOST_UNDER_WAY / pieceBytes)

/**
 * `end` is not part of the range. Without it, this reads to the end of the file: `size` is only what the server says of its
 * length, which may be 0 or outdated.
 */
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
      // After a failure nobody waits for the pieces behind it, whose own failures would count as unhandled.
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

/**
 * Gives the content in pieces of at most this size. The memory of a piece may be used again once `countAtOnce` others have
 * followed.
 */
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
