import type { SshUploadEvent } from '#shared/services/ssh.ts'
import type { Disk } from './disk.ts'
import type { Server } from './server.ts'

export type Stage = SshUploadEvent['stage']

/** A file or a folder on its way. */
export interface Upload {
  /** For all but the content. */
  server: Server
  /** Of the line that takes the content. */
  disk(): Promise<Disk>
  localPath: string
  target: string
  isNew: boolean
  signal: AbortSignal
  /** Answers the function that tells how much more of this stage is done. */
  begin(stage: Stage, total?: number): (more: number, total?: number) => void
}
