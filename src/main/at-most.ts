/**
 * The way to read what others give: files of this machine and of servers, answers, downloads. A size that somebody states
 * may be none, or wrong, or without an end. So the bytes that arrive are counted.
 */

/** Shared by several that arrive at the same time: how many bytes may come in all, and are still left. */
export interface Room {
  most: number
  left: number
}

const asRoom = (most: number | Room): Room => (typeof most === 'number' ? { most, left: most } : most)

/** Passes the pieces on, and fails with what `refuse` says as soon as they are more bytes than `most`. */
export async function* takeAtMost<Piece extends Uint8Array>(
  pieces: AsyncIterable<Piece>,
  most: number | Room,
  refuse: () => Error,
): AsyncGenerator<Piece> {
  const room = asRoom(most)
  for await (const piece of pieces) {
    room.left -= piece.length
    if (room.left < 0) throw refuse()
    yield piece
  }
}

/** Joins all pieces as they arrive. They are not kept: pieces of a single byte would take a hundred times their room. */
export async function readAtMost(
  pieces: AsyncIterable<Uint8Array>,
  most: number | Room,
  refuse: () => Error,
): Promise<Buffer<ArrayBuffer>> {
  const room = asRoom(most)
  let bytes = Buffer.alloc(0)
  let length = 0
  for await (const piece of takeAtMost(pieces, room, refuse)) {
    const needed = length + piece.length
    // Most files and answers come in one piece, which need not be copied.
    if (!length) bytes = Buffer.from(piece.buffer as ArrayBuffer, piece.byteOffset, piece.length)
    else if (needed > bytes.length) {
      const larger = Buffer.allocUnsafeSlow(Math.max(needed, Math.min(2 * bytes.length, needed + room.left)))
      bytes.copy(larger, 0, 0, length)
      bytes = larger
    }
    if (length) bytes.set(piece, length)
    length = needed
  }
  return bytes.subarray(0, length)
}
