/** A file that is read wherever it is asked for, or one that is not there. */
import { closeSync, existsSync, fstatSync, openSync, readSync } from 'node:fs'

export interface Part {
  size: number
  /** Shorter at the end of the file. */
  read(place: number, length: number): Buffer
  close(): void
}

export function openPart(path: string): Part {
  if (!existsSync(path)) return { size: 0, read: () => Buffer.alloc(0), close: () => undefined }
  const file = openSync(path, 'r')
  return {
    size: fstatSync(file).size,
    read(place, length) {
      if (place < 0) return Buffer.alloc(0)
      const bytes = Buffer.alloc(length)
      return bytes.subarray(0, readSync(file, bytes, 0, length, place))
    },
    close: () => closeSync(file),
  }
}
