import { readFile, stat } from 'node:fs/promises'

const MB = 1024 * 1024
/** On its way to the page a file stands several times in the memory of both sides. */
export const LARGEST_READ = 100 * MB

/**
 * Refuses named pipes and devices: reading one may never end, and each would hold up one of the four threads
 * that serve all files.
 */
export async function sizeOfFile(path: string): Promise<number> {
  const found = await stat(path)
  if (!found.isFile()) throw new Error(`${path} is not a file.`)
  return found.size
}

export async function readBytes(path: string, most = LARGEST_READ): Promise<Buffer> {
  if ((await sizeOfFile(path)) > most) throw tooLarge(path, most)
  return readFile(path)
}

export function tooLarge(path: string, most: number): Error {
  const limit = most < MB ? `${most / 1024} KB` : `${most / MB} MB`
  const error = new Error(`${path} is too large: no more than ${limit} can be read at once.`)
  return Object.assign(error, { code: 'EFBIG' })
}
