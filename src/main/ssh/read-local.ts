import { open } from 'node:fs/promises'
import { PIECE_BYTES } from './pieces.ts'

/**
 * A file of this machine on its way to a server. Each piece is good until the next one is asked for: half a gigabyte in
 * new memory takes as long as to encrypt it.
 */
export async function* readLocal(path: string, signal: AbortSignal): AsyncGenerator<Buffer> {
  const file = await open(path)
  try {
    const piece = Buffer.allocUnsafeSlow(PIECE_BYTES)
    while (true) {
      signal.throwIfAborted()
      const { bytesRead } = await file.read(piece, 0, PIECE_BYTES)
      if (!bytesRead) return
      yield piece.subarray(0, bytesRead)
    }
  } finally {
    await file.close()
  }
}
