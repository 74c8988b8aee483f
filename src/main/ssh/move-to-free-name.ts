import { posix } from 'node:path'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/** Some servers put a file in the place of another one without a word, and others refuse it without a reason. */
export async function moveToFreeName(disk: Disk, from: string, to: string): Promise<void> {
  const isTaken = async () => {
    if ((await disk.lstat(to).catch(unlessMissing)) === null) return false
    // Where "Notes" and "notes" are the same, it is the file itself that is there, and may still be called otherwise.
    return from.toLowerCase() !== to.toLowerCase() || (await isListed(disk, to))
  }
  if (!(await isTaken())) {
    try {
      return await disk.rename(from, to)
    } catch (error) {
      if (!(await isTaken())) throw error
    }
  }
  // What is not there cannot be moved, wherever it should go.
  await disk.lstat(from)
  throw Object.assign(new Error(`EEXIST: ${to} exists already.`), { code: 'EEXIST' })
}

/** Whether its folder has an entry that is written just so. */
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
