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
/** Of one piece. The slowest servers give some thousand bytes with each. */
const MOST_ANSWERS = 1000
/** Too little for the next piece of a file. */
const FULL_BYTES = 1_000_000
const READ_ONLY = 1
/** As much as a current OpenSSH takes at once, and what every server takes. */
export const LARGEST_PIECE = 255 * 1024
const PIECE_FOR_ALL = 31 * 1024
/** As most systems allow. */
const MOST_LINKS = 40

/** Its client knows how much the server takes at once. More than that it would send in steps, each after the answer to the last. */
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
  /** Files that were there when they were last looked at over this line, with where their names led then. */
  readonly seenFiles = new Map<string, string>()
  /** Files without an access list, as far as is known. */
  readonly plainFiles = new Set<string>()

  constructor(line: Line, sftp: SFTPWrapper) {
    this.#line = line
    this.#sftp = sftp
    const { _maxReadLen: read = PIECE_FOR_ALL, _maxWriteLen: write = PIECE_FOR_ALL } = sftp as Limits
    this.pieceBytes = Math.min(read, write, LARGEST_PIECE)
  }

  /** With the user's home folder in place of a "~" at the beginning. */
  async find(path: string): Promise<string> {
    if (!/^~(\/|$)/.test(path)) return path
    this.#home ??= this.realpath('.')
    return posix.join(await this.#home, path.slice(1))
  }

  /** Some servers only make a path absolute here. So each part of it is asked for where it leads, in the same moment. */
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
    // Not joined: ".." behind another link leads up from where that one leads.
    const target = posix.isAbsolute(link) ? link : `${posix.dirname(part)}/${link}`
    return this.realpath(target + path.slice(part.length), left - 1)
  }
  stat = (path: string) => this.#ask<Stats>('stat', path, (done) => this.#sftp.stat(path, done))
  lstat = (path: string) => this.#ask<Stats>('lstat', path, (done) => this.#sftp.lstat(path, done))
  /** Some servers say of a link what it leads to, and whoever removes that would remove what lies elsewhere. */
  async isFolder(path: string): Promise<boolean> {
    const [found, link] = await Promise.all([this.lstat(path), this.readlink(path).catch(() => null)])
    return found.isDirectory() && link === null
  }
  readlink = (path: string) => this.#ask<string>('readlink', path, (done) => this.#sftp.readlink(path, done))
  mkdir = (path: string) => this.#ask<void>('mkdir', path, (done) => this.#sftp.mkdir(path, done))
  rmdir = (path: string) => this.#ask<void>('rmdir', path, (done) => this.#sftp.rmdir(path, done))
  unlink = (path: string) => this.#ask<void>('unlink', path, (done) => this.#sftp.unlink(path, done))
  /** False when the server has no such thing, as in front of other storage. */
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
  /** Waits until the disk has it. False when the server cannot say that. */
  flush = (handle: Buffer): Promise<boolean> =>
    unlessUnknown(this.#ask<void>('fsync', '', (done) => this.#sftp.ext_openssh_fsync(handle, done)))
  write = (handle: Buffer, piece: Buffer, position: number) =>
    this.#ask<void>('write', '', (done) =>
      this.#sftp.write(handle, piece, 0, piece.length, position, done as never),
    )

  /** Why nothing could be changed in a folder: most servers do not say that a disk is full, or only there to be read. */
  async explain(error: unknown, folder: string): Promise<unknown> {
    const { code, syscall } = error as NodeJS.ErrnoException
    if (code !== 'EIO') return error
    // Not every server can tell.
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

  /** Less than the wanted length only at the end of the file. Where that is known, nobody has to ask once more. */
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

  /** Some entries of an opened folder, undefined behind the last. */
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

/** For what goes beyond the usual. Its client knows what a server has said that it can do, and does not even ask then. */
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
  // Most servers give no reason for all the rest: a full disk, a folder that is not empty.
  const [code, text] = REASONS[Number(codeOf(error))] ?? ['EIO', `the server refused it (${error.message})`]
  return Object.assign(new Error(`${code}: ${text}${where}`, { cause: error }), { code, syscall: verb })
}
