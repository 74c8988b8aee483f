/**
 * The way to read what others give: files of this machine and of servers, answers, downloads. A size that somebody
 * states may be none, or wrong, or without an end. So what arrives is counted.
 */

/** Passes the pieces on, and fails with what `refuse` says as soon as they are more bytes than `most`. */
export async function* takeAtMost<Piece extends Uint8Array>(
  pieces: AsyncIterable<Piece>,
  most: number,
  refuse: () => Error,
): AsyncGenerator<Piece> {
  let length = 0
  for await (const piece of pieces) {
    length += piece.length
    if (length > most) throw refuse()
    yield piece
  }
}

/** All of it at once. The pieces are not kept: of single bytes each would take the room of a hundred. */
export async function readAtMost(
  pieces: AsyncIterable<Uint8Array>,
  most: number,
  refuse: () => Error,
): Promise<Buffer<ArrayBuffer>> {
  let bytes = Buffer.alloc(0)
  let length = 0
  for await (const piece of takeAtMost(pieces, most, refuse)) {
    const needed = length + piece.length
    // Most come in one piece, which need not be copied.
    if (!length) bytes = Buffer.from(piece.buffer as ArrayBuffer, piece.byteOffset, piece.length)
    else if (needed > bytes.length) {
      const larger = Buffer.allocUnsafeSlow(Math.max(needed, Math.min(2 * bytes.length, most)))
      bytes.copy(larger, 0, 0, length)
      bytes = larger
    }
    if (length) bytes.set(piece, length)
    length = needed
  }
  return bytes.subarray(0, length)
}
