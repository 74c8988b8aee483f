import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'

/** Some servers put a file in the place of another one without a word, and others refuse it without a reason. */
export async function moveToFreeName(disk: Disk, from: string, to: string): Promise<void> {
  // Where "Notes" and "notes" are the same, it is there already and may still be called otherwise.
  const isOther = from.toLowerCase() !== to.toLowerCase()
  const isTaken = async () => isOther && (await disk.lstat(to).catch(unlessMissing)) !== null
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
