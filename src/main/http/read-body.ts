import type { Readable } from 'node:stream'

const MB = 1024 * 1024

/** The whole body of an answer. A server may send without an end. */
export async function readBody(body: Readable, most: number): Promise<Buffer<ArrayBuffer>> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of body) {
    pieces.push(piece)
    size += piece.length
    if (size > most) throw new Error(`The answer is larger than ${most / MB} MB.`)
  }
  return Buffer.concat(pieces)
}
