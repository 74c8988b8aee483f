/**
 * Folders in the system's temporary one, which Windows never empties. Each has the id of its process in its name, so that
 * the next start finds what a killed one has left.
 */
import { lstat, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const PREFIXES = [
  'zenthari-document',
  'zenthari-skills',
  'zenthari-commands',
  'zenthari-session',
  'zenthari-socket',
  'zenthari-error',
  'zenthari-address',
  // Made by `browser.mjs` for the browser that skills use.
  'zenthari-skill',
  'quorvane-uploads',
] as const

export const makeTemporaryFolder = (prefix: (typeof PREFIXES)[number]): Promise<string> =>
  mkdtemp(join(tmpdir(), `${prefix}-${process.pid}-`))

const OWNED = new RegExp(`^(?:${PREFIXES.join('|')})-(\\d+)-`)

export async function removeLeftFolders(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const owner = Number(OWNED.exec(name)?.[1])
    if (!owner || isRunning(owner)) continue
    const path = join(tmpdir(), name)
    try {
      if (await isOwn(path)) await rm(path, { recursive: true, force: true })
    } catch (error) {
      console.warn('[Main] A temporary folder is left:', String(error))
    }
  }
}

/**
 * All users of a Linux machine share one temporary folder, and may give what they make there any name. Whoever can change a
 * folder while it is removed can put links into it, and have the files removed to which these lead.
 */
async function isOwn(path: string): Promise<boolean> {
  // Windows has a temporary folder for each user, and neither owners nor modes in this form.
  if (!process.getuid) return true
  const { uid, mode } = await lstat(path)
  return uid === process.getuid() && (mode & 0o077) === 0
}

function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH'
  }
}
