import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/** With those above it. With `isNew`, nothing of this name may exist yet, or it fails with the code EEXIST. */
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
    // Why a server refuses it, it does not say.
    const found = await disk.stat(path).catch(unlessMissing)
    if (found?.isDirectory() && !isNew) return
    if (found) throw Object.assign(new Error(`EEXIST: ${path} exists already.`), { code: 'EEXIST' })
    throw error
  }
}
