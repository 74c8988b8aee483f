import type { Disk } from './disk.ts'
import { readPieces } from './pieces.ts'

export async function* readFile(disk: Disk, path: string, range?: Parameters<typeof readPieces>[2]) {
  const handle = await disk.open(path, 'r')
  try {
    yield* readPieces(disk, handle, range)
  } finally {
    disk.close(handle).catch(() => undefined)
  }
}

/** Reading a named pipe may never end, and would hold up all other files. */
export async function sizeOfFile(disk: Disk, path: string): Promise<number> {
  const found = await disk.stat(path)
  if (!found.isFile()) throw new Error(`${path} is not a file.`)
  return found.size
}
