import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/** Never replaces anything: some servers would do so without a word, and others refuse it without a reason. */
export async function moveToFreeName(disk: Disk, from: string, to: string): Promise<void> {
  const isTaken = async () => {
    if ((await disk.lstat(to).catch(unlessMissing)) === null) return false
    // On a disk that takes "Notes" and "notes" for the same, this finds the moved file itself, which may still get its new
    // spelling.
    return from.toLowerCase() !== to.toLowerCase() || (await isListed(disk, to))
  }
  if (!(await isTaken())) {
    try {
      return await disk.rename(from, to)
    } catch (error) {
      if (!(await isTaken())) throw error
    }
  }
  // A file that does not exist is reported as such, whatever stands at its new place.
  await disk.lstat(from)
  throw Object.assign(new Error(`EEXIST: ${to} exists already.`), { code: 'EEXIST' })
}

/** Whether the folder lists this name with exactly these capitals. */
async function isListed(disk: Disk, path: string): Promise<boolean> {
  const folder = await disk.opendir(posix.dirname(path))
  try {
    for (let part = await disk.readdir(folder); part; part = await disk.readdir(folder)) {
      if (part.some(({ filename }) => filename === posix.basename(path))) return true
    }
    return false
  } finally {
    disk.close(folder).catch(() => undefined)
  }
}
