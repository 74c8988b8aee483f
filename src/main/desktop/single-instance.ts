/**
 * One Zenthari for each data directory. The lock is the system's own on a file, so it ends with its process,
 * however that dies; through the socket a second start asks the first one for its window.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, truncateSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { StartError } from '../start-error.ts'

export interface Instance {
  /** From now on another start waits until it can take over, instead of asking for the window. */
  stopAnswering(): void
  release(): void
}

/** The first one may just be starting, or ending. */
const LONGEST_WAIT_MS = 10_000

/**
 * Answers nothing when Zenthari runs already. That one is told of this start, and what it says to it is printed
 * here.
 */
export async function claimInstance(
  dataDir: string,
  onSecondStart: () => string,
): Promise<Instance | undefined> {
  const deadline = performance.now() + LONGEST_WAIT_MS
  const socketPath = getSocketPath(dataDir)
  while (performance.now() < deadline) {
    const lock = takeLock(dataDir)
    if (lock) {
      const server = await listenForStarts(socketPath, onSecondStart)
      return { stopAnswering: () => server?.close(), release: () => lock.close() }
    }
    const answer = await askForWindow(socketPath)
    if (answer) {
      console.log(answer)
      return undefined
    }
    await sleep(50)
  }
  throw new StartError('Zenthari is already running but does not answer: end its process and start again.')
}

function takeLock(dataDir: string): DatabaseSync | undefined {
  try {
    // Other people on this machine may look into home directories, and conversations are nothing for them.
    mkdirSync(dataDir, { recursive: true, mode: 0o700 })
    const path = join(dataDir, 'instance.lock')
    const lock = new DatabaseSync(path)
    if (holds(lock, path)) return lock
    lock.close()
    return undefined
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    throw new StartError(
      code === 'EEXIST' || code === 'ENOTDIR'
        ? `Zenthari keeps its data in the folder ${dataDir}, but a file stands in its place: move that file away and start again.`
        : `Zenthari cannot write to its folder ${dataDir} (${message}): free some space on its disk, or make it writable for you, and start again.`,
    )
  }
}

function holds(lock: DatabaseSync, path: string): boolean {
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return true
  } catch (error) {
    const [SQLITE_BUSY, SQLITE_NOTADB] = [5, 26]
    const { errcode } = error as { errcode?: number }
    if (errcode === SQLITE_BUSY) return false
    // A crash of the system has filled the file with something. Nobody holds it, and empty it is as good as new.
    if (errcode === SQLITE_NOTADB) {
      truncateSync(path)
      return false
    }
    throw error
  }
}

async function listenForStarts(path: string, onSecondStart: () => string): Promise<Server | undefined> {
  if (process.platform !== 'win32') rmSync(path, { force: true })
  const server = createServer((socket) => {
    socket.on('error', () => undefined)
    socket.end(onSecondStart())
  })
  return new Promise((resolve) => {
    server.once('error', (error) => {
      // Some network folders hold no sockets. Everything but the second start works without one.
      console.error('[Main] A second start cannot show this window:', error)
      resolve(undefined)
    })
    server.listen(path, () => resolve(server))
  })
}

/** An empty text when nobody answers. */
async function askForWindow(path: string): Promise<string> {
  try {
    return await text(connect(path))
  } catch {
    return ''
  }
}

function getSocketPath(dataDir: string): string {
  const name = `zenthari-${createHash('sha256').update(dataDir).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(dataDir, 'instance.sock')
  // The system cuts longer addresses off.
  return Buffer.byteLength(path) <= 100 ? path : join(tmpdir(), `${name}.sock`)
}
