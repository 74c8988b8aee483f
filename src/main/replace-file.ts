/**
 * Writes a whole file in one step: beside the old one and then into its place, so that a full disk or a killed
 * process leaves the old content. Links, owner and permissions stay as they were, unless a `mode` is given.
 */
import { randomBytes } from 'node:crypto'
import {
  access,
  appendFile,
  chmod,
  chown,
  constants,
  mkdir,
  open,
  rename,
  rm,
  stat,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { realPath } from './real-path.ts'

export async function replaceFile(path: string, content: Buffer, mode?: number): Promise<void> {
  const target = await realPath(path)
  const old = await stat(target).catch(() => undefined)
  if (old && !old.isFile()) throw new Error(`${path} is not a file.`)
  if (old && old.nlink > 1) return overwrite(target, content, old.size)

  const folder = dirname(target)
  await mkdir(folder, { recursive: true })
  const draft = join(folder, `.zenthari-${randomBytes(6).toString('hex')}`)
  try {
    if (old) await access(target, constants.W_OK)
    await writeFile(draft, content, { flag: 'wx', mode: mode ?? old?.mode ?? 0o666, flush: true })
    if (old) {
      await chown(draft, old.uid, old.gid)
      await chmod(draft, mode ?? old.mode)
    }
    await rename(draft, target)
  } catch (error) {
    await rm(draft, { force: true })
    if (old && isRefused(error)) return overwrite(target, content, old.size)
    throw error
  }
}

/** The folder takes no new files, the file belongs to somebody else, or another program holds it. */
function isRefused(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException
  return code === 'EACCES' || code === 'EPERM' || code === 'EBUSY'
}

/**
 * For a file that has to stay the same one, because it has several names or cannot be replaced. The part beyond
 * its old end is written first: where the disk is full, that fails before anything is lost.
 */
async function overwrite(path: string, content: Buffer, size: number): Promise<void> {
  try {
    await appendFile(path, content.subarray(size))
  } catch (error) {
    await truncate(path, size)
    throw error
  }
  const file = await open(path, 'r+')
  try {
    await file.writeFile(content.subarray(0, size))
    await file.truncate(content.length)
  } finally {
    await file.close()
  }
}
