/**
 * Writes a whole file in one step: beside the old one and then into its place, so that a full disk or a killed
 * process leaves the old content. Links, owner and permissions stay as they were, unless a `mode` is given.
 */
import { randomBytes } from 'node:crypto'
import {
  access,
  chmod,
  chown,
  constants,
  type FileHandle,
  lstat,
  mkdir,
  open,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { inFolder, realPath } from './real-path.ts'
import { unlessMissing } from './unless-missing.ts'
import { unlessUnsupported } from './unless-unsupported.ts'

const { O_RDWR, O_NOFOLLOW = 0 } = constants

export const replaceFile = async (path: string, content: Buffer, mode?: number): Promise<void> =>
  replaceAt(await realPath(path), content, mode)

/** Writes exactly at `realPath` and follows no links, also none that have come since the path was resolved. */
export async function replaceAt(realPath: string, content: Buffer, mode?: number): Promise<void> {
  const folder = dirname(realPath)
  await mkdir(folder, { recursive: true })
  await inFolder(folder, (folder) => replaceNow(join(folder, basename(realPath)), content, mode))
}

async function replaceNow(target: string, content: Buffer, mode: number | undefined): Promise<void> {
  const old = await lstat(target).catch(unlessMissing)
  if (old && !old.isFile()) throw new Error(`${target} is not a file.`)
  if (old && old.nlink > 1) return overwrite(target, content, old.size)

  const draft = join(dirname(target), `.zenthari-${randomBytes(6).toString('hex')}`)
  try {
    if (old) await access(target, constants.W_OK)
    await writeFile(draft, content, { flag: 'wx', mode: mode ?? old?.mode ?? 0o666, flush: true })
    if (old) {
      await chown(draft, old.uid, old.gid).catch(unlessUnsupported)
      await chmod(draft, mode ?? old.mode).catch(unlessUnsupported)
    }
    await rename(draft, target)
  } catch (error) {
    await rm(draft, { force: true })
    if (old && isRefused(error)) return overwrite(target, content, old.size)
    throw error
  }
}

/** Whether the folder takes no new files, the file belongs to somebody else, or another program holds it. */
function isRefused(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException
  return code === 'EACCES' || code === 'EPERM' || code === 'EBUSY'
}

/**
 * For a file that has to stay the same one, because it has several names or cannot be replaced. The part beyond
 * its old end is written first: where the disk is full, that fails before anything is lost.
 */
async function overwrite(path: string, content: Buffer, size: number): Promise<void> {
  const file = await open(path, O_RDWR | O_NOFOLLOW)
  try {
    await writeAt(file, content.subarray(size), size).catch(async (error) => {
      await file.truncate(size)
      throw error
    })
    await writeAt(file, content.subarray(0, size), 0)
    await file.truncate(content.length)
  } finally {
    await file.close()
  }
}

async function writeAt(file: FileHandle, content: Buffer, start: number): Promise<void> {
  for (let written = 0; written < content.length; ) {
    const left = content.subarray(written)
    written += (await file.write(left, 0, left.length, start + written)).bytesWritten
  }
}
