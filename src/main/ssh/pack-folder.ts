import { once } from 'node:events'
import { createWriteStream, type Stats } from 'node:fs'
import { type FileHandle, open, readlink, stat } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import { ZipFile } from 'yazl'
import { listAllEntries } from '../list-entries.ts'
import { unlessMissing } from '../unless-missing.ts'

interface PackOptions {
  signal: AbortSignal
  /** The rights that new files on the server do not get. */
  umask: number
  /** Called for each entry, with the number of all entries. */
  onPacked(more: number, total: number): void
}

export interface PackedFolder {
  /** How many files and folders are in the archive. */
  count: number
  /**
   * Large files that cannot be compressed are sent by themselves, since packing and unpacking them takes longer than sending
   * them. So are files with a name that no archive can hold.
   */
  apart: LargeFile[]
  /**
   * Folders that are closed to their owner in some way. They are packed open, or nothing could be put into them, and get
   * their rights at the end.
   */
  closed: { name: string; mode: number }[]
}

export interface LargeFile {
  /** On this machine. */
  path: string
  /** In the folder. */
  name: string
  size: number
  mode: number
  mtime: Date
}

const LINK = 0o120777
const FOLDER = 0o040000
const FILE = 0o100000
const OPEN = 0o700

/** Packs what lies in the folder, without the folder itself. Files that disappear meanwhile are left out. */
export async function packFolder(
  folder: string,
  archive: string,
  { signal, umask, onPacked }: PackOptions,
): Promise<PackedFolder> {
  const zip = new ZipFile()
  // A failure of one side also ends the other: a full disk ends the reading, and a file that cannot be read the writing.
  const failed = new AbortController()
  const either = AbortSignal.any([signal, failed.signal])
  const fail = (error: unknown) => {
    failed.abort(error)
    throw either.reason
  }
  zip.on('error', (error) => failed.abort(error))
  const packed: PackedFolder = { count: 0, apart: [], closed: [] }

  const pack = async () => {
    const entries = await listAllEntries(folder).catch((error) => unlessUnnamed(error.path, error))
    for (const entry of entries) {
      either.throwIfAborted()
      const path = join(entry.parentPath, entry.name)
      const name = path.slice(join(folder, sep).length).replaceAll(sep, '/')
      if (!entry.isFile() && name.includes('\\')) throw new Error(`No archive can hold the name of ${path}.`)
      if (entry.isDirectory()) {
        const mode = rightsOf(await stat(path), umask)
        if ((mode & OPEN) !== OPEN) packed.closed.push({ name, mode })
        zip.addEmptyDirectory(inArchive(name), { mode: FOLDER | mode | OPEN })
        packed.count++
      } else if (entry.isSymbolicLink()) {
        zip.addBuffer(Buffer.from(await readlink(path)), inArchive(name), { mode: LINK, compress: false })
        packed.count++
      } else if (entry.isFile()) await packFile(zip, { path, name }, packed, { signal: either, umask })
      onPacked(1, entries.length)
    }
    zip.end()
  }
  const written = pipeline(zip.outputStream, createWriteStream(archive, { mode: 0o600 }), { signal: either })
  await Promise.all([written.catch(fail), pack().catch(fail)])
  return packed
}

/** Without the "./", a name such as "a:b" would be taken for a path on a disk of Windows. */
const inArchive = (name: string) => `./${name}`

/**
 * Explains a missing file whose name is not in UTF-8, as old archives leave them: Node reads such a name with other letters,
 * and finds nothing under those.
 */
function unlessUnnamed(path: string, error: NodeJS.ErrnoException): never {
  if (error.code !== 'ENOENT' || !path.includes('\ufffd')) throw error
  throw new Error(`The name of ${path} is not in UTF-8. Rename it, and upload the folder again.`, {
    cause: error,
  })
}

/**
 * The rights that a file or folder gets on the server. Those that Windows reports would let nobody into a folder there, and
 * everybody change a file.
 */
export function rightsOf(found: Stats, umask = 0): number {
  const own = found.isDirectory() ? 0o755 : 0o644
  return (process.platform === 'win32' ? own : found.mode & 0o777) & ~umask
}

async function packFile(
  zip: ZipFile,
  { path, name }: Pick<LargeFile, 'path' | 'name'>,
  packed: PackedFolder,
  { signal, umask }: Pick<PackOptions, 'signal' | 'umask'>,
): Promise<void> {
  const file = await open(path)
    .catch((error) => unlessUnnamed(path, error))
    .catch(unlessMissing)
  if (!file) return
  const found = await file.stat()
  const { mtime, size } = found
  const mode = rightsOf(found, umask)
  // A file that cannot be read is reported when all of it is read.
  const compress = size < SAMPLE_BYTES || (await canShrink(file, size).catch(() => true))
  if ((size >= LARGE_BYTES && !compress) || name.includes('\\')) {
    packed.apart.push({ path, name, size, mode, mtime })
    return file.close()
  }
  const content = file.createReadStream({ start: 0, signal })
  zip.addReadStream(content, inArchive(name), { mode: FILE | mode, mtime, compress })
  packed.count++
  // One file after the other, or a large folder would need more open files than the system allows.
  await once(content, 'close')
}

const LARGE_BYTES = 1024 * 1024
const SAMPLE_BYTES = 64 * 1024
const deflate = promisify(deflateRaw)

/** Pictures, films and archives are packed already. */
async function canShrink(file: FileHandle, size: number): Promise<boolean> {
  const sample = Buffer.allocUnsafe(SAMPLE_BYTES)
  // The sample comes from the middle, since many files begin with a list of their contents.
  const { bytesRead } = await file.read(sample, 0, SAMPLE_BYTES, Math.floor((size - SAMPLE_BYTES) / 2))
  return (await deflate(sample.subarray(0, bytesRead), { level: 1 })).length < bytesRead * 0.9
}
