import { realpath, stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { openFile } from '../read-bytes.ts'
import { nameOnDisk } from '../real-path.ts'

/** Reads the files that previews show, from this machine or, through an SSH connection, from a server. */
export interface FileSource {
  /** The path with all links followed. Fails when nothing is there, as the other operations do. */
  realpath(path: string): Promise<string>
  stat(path: string): Promise<{ size: number; isFile(): boolean }>
  /** `path` is one that `realpath` gave. Both ends are part of the range. */
  createReadStream(path: string, range: Range): Readable
}

interface Range {
  start: number
  end: number
}

export const localFiles: FileSource = {
  realpath: async (path) => realpath(await nameOnDisk(path)),
  stat: async (path) => stat(await nameOnDisk(path)),
  createReadStream: (path, range) => Readable.from(readRange(path, range)),
}

async function* readRange(path: string, range: Range): AsyncGenerator<Buffer> {
  const { file } = await openFile(path, path)
  try {
    yield* file.createReadStream(range)
  } finally {
    await file.close()
  }
}
