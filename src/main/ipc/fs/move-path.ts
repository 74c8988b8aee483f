import { lstat, readdir, rename } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { unlessMissing } from '../../unless-missing.ts'

interface MoveRequest {
  from: string
  to: string
}

/** The system's own `rename` puts a file in the place of another one without a word. */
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
  // Some network drives number all their files 0.
  if (!present.ino || present.ino !== moved.ino || present.dev !== moved.dev) return true
  // One file under two names, or a system to which "Notes" and "notes" are the same: then only one is listed.
  return (await readdir(dirname(to))).includes(basename(to))
}
