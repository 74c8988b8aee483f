import { once } from 'node:events'
import { createWriteStream } from 'node:fs'
import { open, readdir, readlink } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { unlessMissing } from '../unless-missing.ts'

interface PackOptions {
  signal: AbortSignal
  /** For each entry, with how many there are. */
  onPacked(more: number, total: number): void
}

const LINK = 0o120777

/** What lies in the folder, without the folder itself. Files that go meanwhile are left out. */
export async function packFolder(
  folder: string,
  archive: string,
  { signal, onPacked }: PackOptions,
): Promise<void> {
  const zip = new ZipFile()
  // Whichever fails ends the others: a full disk the reading, a file that cannot be read the writing.
  const failed = new AbortController()
  const either = AbortSignal.any([signal, failed.signal])
  const fail = (error: unknown) => {
    failed.abort(error)
    throw either.reason
  }
  zip.on('error', (error) => failed.abort(error))

  const pack = async () => {
    const entries = await readdir(folder, { recursive: true, withFileTypes: true })
    for (const entry of entries) {
      either.throwIfAborted()
      const path = join(entry.parentPath, entry.name)
      const name = path.slice(join(folder, sep).length).replaceAll(sep, '/')
      if (entry.isDirectory()) zip.addEmptyDirectory(name)
      else if (entry.isSymbolicLink()) zip.addBuffer(Buffer.from(await readlink(path)), name, { mode: LINK })
      else if (entry.isFile()) await packFile(zip, path, name, either)
      onPacked(1, entries.length)
    }
    zip.end()
  }
  const written = pipeline(zip.outputStream, createWriteStream(archive, { mode: 0o600 }), { signal: either })
  await Promise.all([written.catch(fail), pack().catch(fail)])
}

async function packFile(zip: ZipFile, path: string, name: string, signal: AbortSignal): Promise<void> {
  const file = await open(path).catch(unlessMissing)
  if (!file) return
  const { mode, mtime } = await file.stat()
  const content = file.createReadStream({ signal })
  zip.addReadStream(content, name, { mode, mtime })
  // One after the other, or a large folder would need more open files than there are.
  await once(content, 'close')
}
