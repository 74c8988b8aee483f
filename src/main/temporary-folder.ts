/**
 * Folders in the system's temporary one, which Windows never empties. Each has the id of its process in its name, so that
 * the next start finds what a killed one has left.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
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
  // Of the browser that skills use: see `browser.mjs`.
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
    await rm(join(tmpdir(), name), { recursive: true, force: true }).catch((error) =>
      // It may be another user's.
      console.warn('[Main] A temporary folder is left:', String(error)),
    )
  }
}

function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH'
  }
}
