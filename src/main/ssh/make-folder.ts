import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/**
 * Makes the folders above it as well. With `isNew` it does not, and fails with the code EEXIST when something of this name
 * exists.
 */
export async function makeFolder(disk: Disk, path: string, isNew?: boolean): Promise<void> {
  try {
    await disk.mkdir(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    const above = posix.dirname(path)
    if (code === 'ENOENT' && !isNew && above !== path) {
      await makeFolder(disk, above)
      return disk.mkdir(path)
    }
    // Servers that refuse a new folder give no reason. Mostly something of this name exists.
    const found = await disk.stat(path).catch(unlessMissing)
    if (found?.isDirectory() && !isNew) return
    if (found) throw Object.assign(new Error(`EEXIST: ${path} exists already.`), { code: 'EEXIST' })
    throw error
  }
}
