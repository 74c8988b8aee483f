import { open } from 'node:fs/promises'
import { type Content, countAtOnce } from './pieces.ts'

/**
 * A file of this machine on its way to a server. Its pieces take turns in the same memory: to allocate new memory for half a
 * gigabyte takes as long as to encrypt it.
 */
export const readLocal = (path: string, signal: AbortSignal): Content =>
  async function* (pieceBytes) {
    const file = await open(path)
    try {
      const places = countAtOnce(pieceBytes)
      const room = Buffer.allocUnsafeSlow(places * pieceBytes)
      for (let count = 0; ; count++) {
        signal.throwIfAborted()
        const from = (count % places) * pieceBytes
        const { bytesRead } = await file.read(room, from, pieceBytes)
        if (!bytesRead) return
        yield room.subarray(from, from + bytesRead)
      }
    } finally {
      await file.close()
    }
  }
