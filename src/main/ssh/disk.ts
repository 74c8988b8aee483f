/** The files of a server over SFTP. Its failures are told as Node tells those of this machine, codes included. */
import { posix } from 'node:path'
import type { Attributes, InputAttributes, SFTPWrapper, Stats } from 'ssh2'
import type { Line } from './line.ts'

export interface FolderEntry {
  filename: string
  attrs: Attributes
}

type Done<Value> = (error: Error | null | undefined, value: Value) => void

const NOT_FOUND = 2
const REASONS: Record<number, [code: string, text: string]> = {
  [NOT_FOUND]: ['ENOENT', 'no such file or directory'],
  3: ['EACCES', 'permission denied'],
  5: ['EINVAL', 'invalid argument'],
  8: ['ENOSYS', 'the server does not know this'],
}
const END_OF_FILE = 1
/** How many answers one piece of a file may take. The slowest servers give some thousand bytes with each. */
const MOST_ANSWERS = 1000
/** A disk with less free space than this counts as full, since the next piece of a file may not fit. */
const FULL_BYTES = 1_000_000
const READ_ONLY = 1
/** In bytes: as much as a current OpenSSH takes with one request. Every server takes `PIECE_FOR_ALL`. */
export const LARGEST_PIECE = 255 * 1024
const PIECE_FOR_ALL = 31 * 1024
/** Links that are followed in one path, as most systems allow. */
const MOST_LINKS = 40

/**
 * `ssh2` knows how much the server takes with one request. It would send a larger piece in steps, each after the answer to
 * the last.
 */
interface Limits {
  _maxReadLen?: number
  _maxWriteLen?: number
}

export class Disk {
  readonly #line: Line
  readonly #sftp: SFTPWrapper
  #home: Promise<string> | undefined
  /** How much of a file goes with one request. */
  readonly pieceBytes: number
  /** Paths that led to a file when they were last looked at over this line, each with the real path of that file. */
  readonly seenFiles = new Map<string, string>()
  /** Files without an access list, as far as is known. */
  readonly plainFiles = new Set<string>()

  constructor(line: Line, sftp: SFTPWrapper) {
    this.#line = line
    this.#sftp = sftp
    const { _maxReadLen: read = PIECE_FOR_ALL, _maxWriteLen: write = PIECE_FOR_ALL } = sftp as Limits
    this.pieceBytes = Math.min(read, write, LARGEST_PIECE)
  }

  /** Replaces a "~" at the beginning with the user's home folder. */
  async find(path: string): Promise<string> {
    if (!/^~(\/|$)/.test(path)) return path
    this.#home ??= this.realpath('.')
    return posix.join(await this.#home, path.slice(1))
  }

  /**
   * Some servers only make the path absolute in `realpath`, and follow no links. So each part of the path is also read as a
   * link, at the same time.
   */
  async realpath(path: string, left = MOST_LINKS): Promise<string> {
    const parts = [...path.matchAll(/[^/]+/g)].map(({ index, 0: name }) => path.slice(0, index + name.length))
    const [real, ...links] = await Promise.all([
      this.#ask<string>('realpath', path, (done) => this.#sftp.realpath(path, done)),
      ...parts.map((part) => this.readlink(part).catch(() => null)),
    ])
    const first = links.findIndex((link) => link !== null)
    const [part, link] = [parts[first], links[first]]
    if (!part || !link || real !== posix.resolve('/', path)) return real
    if (!left) throw Object.assign(new Error(`ELOOP: too many links, realpath '${path}'`), { code: 'ELOOP' })
    // `join` would remove a ".." together with the name before it. But when that name is a link, ".." leads up from the
    // link's target.
    const target = posix.isAbsolute(link) ? link : `${posix.dirname(part)}/${link}`
    return this.realpath(target + path.slice(part.length), left - 1)
  }
  stat = (path: string) => this.#ask<Stats>('stat', path, (done) => this.#sftp.stat(path, done))
  lstat = (path: string) => this.#ask<Stats>('lstat', path, (done) => this.#sftp.lstat(path, done))
  /**
   * False for a link to a folder. Some servers describe a link by what it leads to, and whoever removes that as a folder
   * would remove what lies elsewhere.
   */
  async isFolder(path: string): Promise<boolean> {
    const [found, link] = await Promise.all([this.lstat(path), this.readlink(path).catch(() => null)])
    return found.isDirectory() && link === null
  }
  readlink = (path: string) => this.#ask<string>('readlink', path, (done) => this.#sftp.readlink(path, done))
  mkdir = (path: string) => this.#ask<void>('mkdir', path, (done) => this.#sftp.mkdir(path, done))
  rmdir = (path: string) => this.#ask<void>('rmdir', path, (done) => this.#sftp.rmdir(path, done))
  unlink = (path: string) => this.#ask<void>('unlink', path, (done) => this.#sftp.unlink(path, done))
  /** False when the server knows no attributes, as in front of other storage. */
  setstat = (path: string, attributes: InputAttributes): Promise<boolean> =>
    unlessUnknown(this.#ask<void>('setstat', path, (done) => this.#sftp.setstat(path, attributes, done)))

  /** Fails when something of the new name exists. */
  rename = (from: string, to: string) =>
    this.#ask<void>('rename', `${from}' -> '${to}`, (done) => this.#sftp.rename(from, to, done))
  /** Puts a file in the place of another one. False when the server cannot do that. */
  replace = (from: string, to: string): Promise<boolean> =>
    unlessUnknown(
      this.#ask<void>('rename', `${from}' -> '${to}`, (done) =>
        this.#sftp.ext_openssh_rename(from, to, done),
      ),
    )

  open = (path: string, flags: 'r' | 'r+' | 'w' | 'wx', mode?: number) =>
    this.#ask<Buffer>('open', path, (done) =>
      this.#sftp.open(path, flags, mode === undefined ? {} : { mode }, done),
    )
  opendir = (path: string) => this.#ask<Buffer>('scandir', path, (done) => this.#sftp.opendir(path, done))
  close = (handle: Buffer) => this.#ask<void>('close', '', (done) => this.#sftp.close(handle, done))
  /** Waits until the content is on the server's disk. False when the server cannot say that. */
  flush = (handle: Buffer): Promise<boolean> =>
    unlessUnknown(this.#ask<void>('fsync', '', (done) => this.#sftp.ext_openssh_fsync(handle, done)))
  write = (handle: Buffer, piece: Buffer, position: number) =>
    this.#ask<void>('write', '', (done) =>
      this.#sftp.write(handle, piece, 0, piece.length, position, done as never),
    )

  /** Finds out why a change in a folder has failed: most servers do not say that a disk is full or read-only. */
  async explain(error: unknown, folder: string): Promise<unknown> {
    const { code, syscall } = error as NodeJS.ErrnoException
    if (code !== 'EIO') return error
    // Not every server knows `statvfs`.
    const found = await this.#ask<Record<string, number | bigint>>('statvfs', folder, (done) =>
      this.#sftp.ext_openssh_statvfs(folder, done),
    ).catch(() => null)
    if (!found) return error
    if (Number(found.f_flag) & READ_ONLY) {
      return Object.assign(new Error('EROFS: read-only file system', { cause: error }), { code: 'EROFS' })
    }
    const isFull = Number(found.f_bavail) * Number(found.f_frsize) < FULL_BYTES
    return isFull && syscall === 'write' ? diskFull(error) : error
  }

  /**
   * Gives less than `length` only at the end of the file. Where `fileEnd` is known, no further request has to find that out.
   */
  async read(handle: Buffer, position: number, length: number, fileEnd?: number): Promise<Buffer> {
    const piece = Buffer.allocUnsafe(length)
    let filled = 0
    for (let asked = 0; filled < length && (!filled || position + filled !== fileEnd); asked++) {
      if (asked === MOST_ANSWERS) throw new Error('The server gives the file a few bytes at a time.')
      const count = await this.#askUntilEnd<number>((done) =>
        this.#sftp.read(handle, piece, filled, length - filled, position + filled, done),
      )
      if (!count) break
      filled += count
    }
    return piece.subarray(0, filled)
  }

  /** The next entries of an opened folder; undefined after the last. */
  readdir = (handle: Buffer) => this.#askUntilEnd<FolderEntry[]>((done) => this.#sftp.readdir(handle, done))

  #askUntilEnd<Value>(request: (done: Done<Value>) => void): Promise<Value | undefined> {
    return this.#ask<Value | undefined>('read', '', (done) =>
      request((error, value) => {
        if (codeOf(error) === END_OF_FILE) done(undefined, undefined)
        else done(error, value)
      }),
    )
  }

  #ask<Value>(verb: string, path: string, request: (done: Done<Value>) => void): Promise<Value> {
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => {
        const { aborted, reason } = this.#line.gone
        reject(aborted ? reason : describe(error, verb, path))
      }
      this.#line.expectAnswer()
      try {
        request((error, value) => (error ? fail(error) : resolve(value)))
      } catch (error) {
        fail(error as Error)
      }
    })
  }
}

export const diskFull = (cause: unknown) =>
  Object.assign(new Error('ENOSPC: no space left on device, write', { cause }), { code: 'ENOSPC' })

const codeOf = (error: Error | null | undefined) => (error as { code?: unknown } | null)?.code

/**
 * For requests that not every server knows: false when this one does not. `ssh2` knows which extensions a server has, and
 * fails for the others without asking.
 */
async function unlessUnknown(answer: Promise<void>): Promise<boolean> {
  try {
    await answer
    return true
  } catch (error) {
    const { code, cause } = error as NodeJS.ErrnoException
    if (code === 'ENOSYS' || (code === 'EIO' && typeof codeOf(cause as Error) !== 'number')) return false
    throw error
  }
}

function describe(error: Error, verb: string, path: string): Error {
  const where = path ? `, ${verb} '${path}'` : `, ${verb}`
  // For everything else, such as a full disk or a folder that is not empty, most servers give no reason.
  const [code, text] = REASONS[Number(codeOf(error))] ?? ['EIO', `the server refused it (${error.message})`]
  return Object.assign(new Error(`${code}: ${text}${where}`, { cause: error }), { code, syscall: verb })
}
