import { createReadStream } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import type { Readable } from 'node:stream'

/** As much of a disk as showing its files takes: this machine's has it, and so has a client for those of a server. */
export interface FileSource {
  /** With all links followed. Fails when nothing is there, as the others do. */
  realpath(path: string): Promise<string>
  stat(path: string): Promise<{ size: number; isFile(): boolean }>
  /** Both ends are part of the range. */
  createReadStream(path: string, range: { start: number; end: number }): Readable
}

export const localFiles: FileSource = { realpath, stat, createReadStream }
