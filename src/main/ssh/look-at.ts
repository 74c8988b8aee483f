/*
 * Resolves a path and stats it side by side, then keeps `disk.seenFiles` in step: a regular file
 * is stored with its real path, anything else loses its entry.
 */
import { posix } from 'node:path'
import type { Stats } from 'ssh2'
import { followLinks } from '../real-path.ts'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/** Where a path leads, and what is there. */
export async function lookAt(disk: Disk, path: string): Promise<{ real: string; found: Stats | null }> {
  const [real, found] = await Promise.all([
    followLinks(path, disk, posix),
    disk.stat(path).catch(unlessMissing),
  ])
  if (found?.isFile()) disk.seenFiles.set(path, real)
  else disk.seenFiles.delete(path)
  return { real, found }
}
