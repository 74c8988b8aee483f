/** The folder in which the browser keeps the page's data, apart from the user's own browsing. */
import { lstatSync, mkdirSync, readlinkSync, realpathSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { homedir, hostname } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { recordCrash } from '../../crash-log.ts'
import { makeTemporaryFolder } from '../../temporary-folder.ts'
import { getAppDirectory } from '../app-directory.ts'

export interface BrowserProfile {
  sessionData: string
  cache: string
}

const LONGEST_WAIT_MS = 5000

/**
 * Waits for the browser of a host that was killed a moment ago: a new one would hand its window over to it and end at once.
 */
export async function waitForLastBrowser({ sessionData }: BrowserProfile): Promise<void> {
  const socket = join(sessionData, 'SingletonSocket')
  // Usually there is no socket. Returning at once then lets the new browser start before anything else gets its turn.
  if (!lstatSync(socket, { throwIfNoEntry: false })) return
  const deadline = performance.now() + LONGEST_WAIT_MS
  while ((await answers(socket)) && performance.now() < deadline) await sleep(50)
}

function answers(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path)
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false))
    socket.once('connect', () => socket.destroy())
  })
}

export async function prepareProfile(program: string): Promise<BrowserProfile> {
  try {
    return createProfile(join(isSnap(program) ? snapDirectory() : getAppDirectory(), 'session-data'))
  } catch (error) {
    console.error('[Main] Failed to configure Chromium cache paths:', error)
    recordCrash('configure_chromium_cache_failed', { error })
    return createProfile(await makeTemporaryFolder('zenthari-session'))
  }
}

function createProfile(sessionData: string): BrowserProfile {
  const cache = join(sessionData, 'Cache')
  // What the page has stored is nothing for the other users of the machine.
  mkdirSync(cache, { recursive: true, mode: 0o700 })
  removeForeignLock(sessionData)
  return { sessionData, cache }
}

/**
 * The browser refuses a profile that it believes open on another machine, which is what a computer that has
 * changed its name looks like. Only one Zenthari runs on this data, so such a lock is always a leftover.
 */
function removeForeignLock(sessionData: string): void {
  const lock = join(sessionData, 'SingletonLock')
  try {
    const owner = readlinkSync(lock)
    if (owner.slice(0, owner.lastIndexOf('-')) !== hostname()) rmSync(lock)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
}

/** The only place in the user's folder where a browser that was installed as a snap may write. */
function snapDirectory(): string {
  return join(homedir(), 'snap', 'chromium', 'common', 'Zenthari')
}

function isSnap(program: string): boolean {
  return program.startsWith('/snap/') || realpathSync(program) === '/usr/bin/snap'
}
