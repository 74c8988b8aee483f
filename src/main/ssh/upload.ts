import type { SshUploadEvent } from '#shared/services/ssh.ts'
import type { Disk } from './disk.ts'
import type { Server } from './server.ts'

export type Stage = SshUploadEvent['stage']

/** A file or a folder on its way. */
export interface Upload {
  /** Takes all requests except those that send the content. */
  server: Server
  /** The server's files over the separate line that takes the content. */
  disk(): Promise<Disk>
  localPath: string
  target: string
  isNew: boolean
  signal: AbortSignal
  /** Begins a stage of the upload, and answers a function to report how much more of it is done. */
  begin(stage: Stage, total?: number): (more: number, total?: number) => void
}
