/**
 * Lists folders in parts, so that the first entries of one with 50,000 show at once. A folder stays open on the server for a
 * while after each part; a later request opens it anew without its caller noticing.
 */
import { posix } from 'node:path'
import type { Attributes } from 'ssh2'
import { packFolder } from '#shared/packed-folder.ts'
import type { DirEntry, PackedFolder } from '#shared/services/file-operations.ts'
import type { Disk, FolderEntry } from './disk.ts'
import type { Server } from './server.ts'

interface ListRequest {
  path: string
  followsLinks?: boolean | undefined
  from?: number | undefined
  most?: number | undefined
}

type Entry = Pick<DirEntry, 'name' | 'type'>

const KEPT_MS = 60_000
/**
 * Requests that are on their way at the same time. Servers give a hundred entries with each, and a distant one would take
 * long if every answer was waited for.
 */
const AT_ONCE = 8
/** More than any real folder has, and a server may go on for ever. */
const MOST_ENTRIES = 300_000
const TYPE_BITS = 0o170000
const FOLDER = 0o040000
const LINK = 0o120000

export function createFolderLists(server: Server) {
  const begun = new Map<string, FolderReader>()

  return async ({ path, followsLinks, from = 0, most = Number.POSITIVE_INFINITY }: ListRequest) => {
    const folder = await (await server.disk()).find(path)
    const key = `${followsLinks} ${folder}`
    return server.reading(async (disk): Promise<PackedFolder & { hasMore?: boolean }> => {
      const known = from ? begun.get(key) : undefined
      const reader = known ?? new FolderReader(disk, folder, !!followsLinks)
      if (!known) {
        begun.get(key)?.close()
        begun.set(key, reader)
        reader.onClose = () => {
          if (begun.get(key) === reader) begun.delete(key)
        }
      }
      const hasMore = await reader.readUntil(from + most)
      const start = posix.join(folder, '-').slice(0, -1)
      const part = reader.entries.slice(from, from + most)
      // A folder that comes whole is sorted like one of this machine.
      if (!hasMore && !from) part.sort((one, other) => (one.name < other.name ? -1 : 1))
      return { ...packFolder(start, part), ...(hasMore && { hasMore }) }
    })
  }
}

class FolderReader {
  readonly entries: Entry[] = []
  onClose: () => void = () => undefined
  readonly #disk: Disk
  readonly #path: string
  readonly #followsLinks: boolean
  #handle: Promise<Buffer> | undefined
  readonly #asked: Promise<Entry[] | undefined>[] = []
  #isWhole = false
  #timer: NodeJS.Timeout | undefined
  #reading: Promise<unknown> = Promise.resolve()
  #closing: Promise<void> | undefined

  constructor(disk: Disk, path: string, followsLinks: boolean) {
    this.#disk = disk
    this.#path = path
    this.#followsLinks = followsLinks
  }

  /** Answers whether the folder has more than `count` entries. */
  async readUntil(count: number): Promise<boolean> {
    clearTimeout(this.#timer)
    const read = this.#reading.then(() => this.#readOn(count))
    this.#reading = read.catch(() => undefined)
    try {
      await read
    } catch (error) {
      this.close()
      throw error
    }
    const hasMore = this.entries.length > count
    if (hasMore) this.#timer = setTimeout(() => this.close(), KEPT_MS).unref()
    else this.close()
    return hasMore
  }

  close(): void {
    clearTimeout(this.#timer)
    this.onClose()
    this.#closing ??= this.#closeUnread().catch(() => undefined)
  }

  /**
   * Waits for all reads that are under way: the server gives the handle of a closed folder to the next one, whose entries
   * they would get.
   */
  async #closeUnread(): Promise<void> {
    for (let last: unknown; last !== this.#reading; ) {
      last = this.#reading
      await last
    }
    await Promise.allSettled(this.#asked)
    const handle = await this.#handle
    if (handle) await this.#disk.close(handle)
  }

  async #readOn(count: number): Promise<void> {
    this.#handle ??= this.#disk.opendir(this.#path).catch((error) => this.#explain(error))
    const handle = await this.#handle
    while (!this.#isWhole && this.entries.length <= count) {
      while (this.#asked.length < AT_ONCE) {
        const part = this.#disk.readdir(handle).then((entries) => entries && this.#describe(entries))
        part.catch(() => undefined)
        this.#asked.push(part)
      }
      const part = await this.#asked.shift()
      if (part) this.entries.push(...part)
      else this.#isWhole = true
      if (this.entries.length > MOST_ENTRIES)
        throw Object.assign(new Error(`${this.#path} has too many entries to be shown.`), { code: 'EFBIG' })
    }
  }

  /** When a file is opened as a folder, servers say that nothing is there. This tells the two cases apart. */
  async #explain(error: unknown): Promise<never> {
    const found = await this.#disk.stat(this.#path).catch(() => null)
    if (!found || found.isDirectory()) throw error
    const noFolder = new Error(`ENOTDIR: not a directory, scandir '${this.#path}'`, { cause: error })
    throw Object.assign(noFolder, { code: 'ENOTDIR' })
  }

  #describe(entries: FolderEntry[]): Promise<Entry[]> {
    return Promise.all(
      entries.map(async ({ filename, attrs }): Promise<Entry> => {
        const isFolder =
          typeOf(attrs) === FOLDER ||
          (this.#followsLinks && typeOf(attrs) === LINK && (await this.#leadsToFolder(filename)))
        return { name: filename, type: isFolder ? 'directory' : 'file' }
      }),
    )
  }

  async #leadsToFolder(link: string): Promise<boolean> {
    // A link that leads nowhere is still listed, as a file.
    const target = await this.#disk.stat(posix.join(this.#path, link)).catch(() => null)
    return !!target?.isDirectory()
  }
}

const typeOf = ({ mode }: Attributes) => mode & TYPE_BITS
