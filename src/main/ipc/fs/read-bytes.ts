import { readFile, stat } from 'node:fs/promises'

/**
 * Refuses named pipes and devices: reading one may never end, and each would hold up one of the four threads
 * that serve all files.
 */
export async function readBytes(path: string): Promise<Buffer> {
  if (!(await stat(path)).isFile()) throw new Error(`${path} is not a file.`)
  return readFile(path)
}
