/**
 * One Zenthari for each data directory. The lock is the system's own on a file, so it ends with its process,
 * however that dies; through the socket a second start asks the first one for its window.
 */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { lstatSync, mkdirSync, readlinkSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { StartError } from '../start-error.ts'
import { makeTemporaryFolder } from '../temporary-folder.ts'

export interface Instance {
  /** From now on another start waits until it can take over, instead of asking for the window. */
  stopAnswering(): void
  release(): void
}

/** How long a start waits for the Zenthari that runs already: that one may just be starting, or ending. */
const LONGEST_WAIT_MS = 10_000

/** `show` comes from a second start, and `quit` from a set-up that replaces or removes the application. */
type Wish = 'show' | 'quit'

/** Makes the text that a second start gets from the running Zenthari, and prints. */
type Answer = (wish: Wish) => string

/**
 * Has a running Zenthari end, and answers whether it is gone. With a moment for its last words it needs some seconds.
 */
export async function endInstance(dataDir: string, longestWait: number): Promise<boolean> {
  const deadline = performance.now() + longestWait
  while (isRunning(dataDir)) {
    if (performance.now() > deadline) return false
    await ask(dataDir, 'quit', deadline)
    await sleep(100)
  }
  return true
}

export function isRunning(dataDir: string): boolean {
  const lock = takeLock(dataDir)
  lock?.close()
  return lock === undefined
}

/** Answers nothing when Zenthari runs already. The running one is told of this start, and its answer is printed here. */
export async function claimInstance(dataDir: string, answer: Answer): Promise<Instance | undefined> {
  const deadline = performance.now() + LONGEST_WAIT_MS
  while (performance.now() < deadline) {
    const lock = takeLock(dataDir)
    if (lock) {
      const server = await listenForStarts(dataDir, answer)
      return { stopAnswering: () => server?.close(), release: () => lock.close() }
    }
    const answered = await ask(dataDir, 'show', deadline)
    if (answered) {
      console.log(answered)
      return undefined
    }
    await sleep(50)
  }
  throw new StartError([
    'Zenthari is already running but does not answer: end its process and start again.',
    'Zenthari 已在运行，但没有响应。请结束它的进程，然后重新启动。',
  ])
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
        ? [
            `Zenthari keeps its data in the folder ${dataDir}, but a file stands in its place: move that file away and start again.`,
            `Zenthari 的数据保存在文件夹 ${dataDir}，但那里有一个同名文件。请移走该文件，然后重新启动。`,
          ]
        : [
            `Zenthari cannot write to its folder ${dataDir} (${message}): free some space on its disk, or make it writable for you, and start again.`,
            `Zenthari 无法写入文件夹 ${dataDir}（${message}）。请释放磁盘空间，或让你的账户可以写入该文件夹，然后重新启动。`,
          ],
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
    // A crash of the system can leave the lock file damaged. Nobody holds it then, and emptied it is as good as new.
    if (errcode === SQLITE_NOTADB) {
      truncateSync(path)
      return false
    }
    throw error
  }
}

async function listenForStarts(dataDir: string, answer: Answer): Promise<Server | undefined> {
  const server = createServer((socket) => {
    socket.on('error', () => undefined)
    socket.once('data', (wish) => socket.end(answer(String(wish) === 'quit' ? 'quit' : 'show')))
  })
  try {
    const { socket, folder } = await createSocketPath(dataDir)
    server.listen(socket)
    await once(server, 'listening')
    if (folder) server.once('close', () => rmSync(folder, { recursive: true, force: true }))
    return server
  } catch (error) {
    // Some network folders hold no sockets. Everything but the second start works without one.
    console.error('[Main] A second start cannot show this window:', error)
    return undefined
  }
}

/**
 * Answers an empty text when nobody has answered by the deadline: a Zenthari that hangs, or was stopped with Ctrl+Z, still
 * takes the question.
 */
async function ask(dataDir: string, wish: Wish, deadline: number): Promise<string> {
  try {
    const socket = connect(findSocketPath(dataDir))
    socket.setTimeout(Math.max(deadline - performance.now(), 1), () => socket.destroy())
    socket.write(wish)
    return await text(socket)
  } catch {
    return ''
  }
}

/** Systems cut longer addresses of sockets off. */
const LONGEST_PATH = 100

/**
 * Where the data directory's path is too long, its `instance.sock` leads to a folder with a random name: in the
 * temporary folder, which all users share, anybody could take a name that can be foretold.
 */
async function createSocketPath(dataDir: string): Promise<{ socket: string; folder?: string }> {
  if (process.platform === 'win32') return { socket: pipeName(dataDir) }
  const path = join(dataDir, 'instance.sock')
  rmSync(path, { force: true })
  if (Buffer.byteLength(path) <= LONGEST_PATH) return { socket: path }
  const folder = await makeTemporaryFolder('zenthari-socket')
  const socket = join(folder, 'sock')
  symlinkSync(socket, path)
  return { socket, folder }
}

function findSocketPath(dataDir: string): string {
  if (process.platform === 'win32') return pipeName(dataDir)
  const path = join(dataDir, 'instance.sock')
  return lstatSync(path).isSymbolicLink() ? readlinkSync(path) : path
}

function pipeName(dataDir: string): string {
  return `\\\\.\\pipe\\zenthari-${createHash('sha256').update(dataDir).digest('hex').slice(0, 16)}`
}
