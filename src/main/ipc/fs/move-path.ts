import { lstat, readdir, rename } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { unlessMissing } from '../../unless-missing.ts'

interface MoveRequest {
  from: string
  to: string
}

/** Fails when `to` exists, since the system's own `rename` would replace that file without a word. */
export async function movePath(request: MoveRequest): Promise<void> {
  if (await isTaken(request)) {
    throw Object.assign(new Error(`${request.to} exists already.`), { code: 'EEXIST' })
  }
  await rename(request.from, request.to)
}

async function isTaken({ from, to }: MoveRequest): Promise<boolean> {
  const moved = await lstat(from, { bigint: true })
  const present = await lstat(to, { bigint: true }).catch(unlessMissing)
  if (!present) return false
  // The same inode means the same file, but some network drives give all their files the inode 0.
  if (!present.ino || present.ino !== moved.ino || present.dev !== moved.dev) return true
  // `from` and `to` are the same file. Either it has two names, and both are listed, or the system takes "Notes" and "notes"
  // for the same, and only one is listed.
  return (await readdir(dirname(to))).includes(basename(to))
}
