/** The set-up of a release, on its way from the server to its start. Only what is exactly as published is ever run. */
import { type ChildProcess, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, open, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import { setupName } from '#shared/update-server.ts'
import { takeAtMost } from '../at-most.ts'
import { getAppDirectory } from '../desktop/app-directory.ts'
import { unlessMissing } from '../unless-missing.ts'
import { failure } from './failure.ts'
import type { Release } from './feed.ts'
import { receive } from './receive.ts'

const FOLDER = join(getAppDirectory(), 'zenthari-updater')

/** How long the set-up is watched after its start: one that is refused, by a virus scanner for example, ends at once. */
const FIRST_MOMENT_MS = 600

/** Deletes set-ups of earlier updates. They were installed, or their download broke off. */
export async function removeOldSetups(): Promise<void> {
  // On Windows the set-up may still be showing its last page; it is then deleted at the next start.
  await rm(FOLDER, { recursive: true, force: true }).catch((error) =>
    console.warn('[Updater] An old set-up is still there:', error),
  )
}

/** Answers the set-up's path. `tell` hears how much of it is there, from 0 to 100. */
export async function downloadSetup(release: Release, tell: (percent: number) => void): Promise<string> {
  const path = join(FOLDER, setupName(release.version))
  if (await isAsPublished(path, release)) return path
  await mkdir(FOLDER, { recursive: true, mode: 0o700 })
  const unfinished = `${path}.part`
  try {
    await receiveSetup(unfinished, release, tell)
    if (!(await isAsPublished(unfinished, release)))
      throw failure(
        'UNSAFE',
        'The set-up is not the one that was published: its size or its checksum differs. It was thrown away.',
      )
    await renameOnceFree(unfinished, path)
    return path
  } catch (error) {
    // The unfinished file is deleted, since it would go on taking room on a full disk.
    await rm(unfinished, { force: true })
    throw error
  }
}

async function receiveSetup(
  path: string,
  { setup, size }: Release,
  tell: (percent: number) => void,
): Promise<void> {
  const pieces = await receive(setup)
  if (!pieces) throw failure('OUTDATED', 'The server no longer has this version.')
  const file = await open(path, 'w', 0o700)
  try {
    let received = 0
    const refuse = () => failure('UNSAFE', `The set-up is larger than the ${size} bytes that were announced.`)
    for await (const piece of takeAtMost(pieces, size, refuse)) {
      received += piece.length
      await file.appendFile(piece)
      tell((100 * received) / size)
    }
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Virus scanners on Windows look into a new program first, and nobody may rename it meanwhile. */
async function renameOnceFree(path: string, target: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await rename(path, target)
    } catch (error) {
      const isHeld = ['EBUSY', 'EPERM', 'EACCES'].includes(String((error as NodeJS.ErrnoException).code))
      if (!isHeld || tries === 60) throw error
      await sleep(500)
    }
  }
}

/** Answers once the set-up runs. It then goes on without this process. */
export async function startSetup(path: string, release: Release): Promise<void> {
  // The set-up is checked once more, since it may have lain there for hours.
  if (!(await isAsPublished(path, release)))
    throw failure('NOT_STARTED', 'The downloaded set-up was changed or removed.')
  const setup = spawnSetup(path)
  const ended = new Promise<never>((_, reject) => {
    const refuse = (reason: string) => reject(failure('NOT_STARTED', reason))
    setup.once('error', ({ message }) => refuse(message))
    setup.once('exit', (code) => refuse(`The set-up ended at once, with code ${code}.`))
  })
  await Promise.race([ended, sleep(FIRST_MOMENT_MS)])
  setup.unref()
}

function spawnSetup(path: string): ChildProcess {
  try {
    // Windows may end child processes together with their parent, unless they are `detached`.
    return spawn(path, ['/UPDATE'], { detached: true, stdio: 'ignore', cwd: FOLDER })
  } catch (error) {
    // What Windows takes for no program, or for a harmful one, fails at once instead of by an event.
    throw failure('NOT_STARTED', errorMessage(error))
  }
}

async function isAsPublished(path: string, { size, sha512 }: Release): Promise<boolean> {
  const found = await stat(path).catch(unlessMissing)
  if (found?.size !== size) return false
  const hash = createHash('sha512')
  for await (const piece of createReadStream(path)) hash.update(piece)
  return hash.digest('base64') === sha512
}
