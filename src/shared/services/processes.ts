import type { Done, Failed } from '../answers.ts'

/** Commands that go on in the background, such as development servers. */
export interface ProcessManager {
  /** What the command prints also goes into the file `log`. */
  spawnProcess(args: { command: string; cwd?: string; metadata?: ProcessMetadata }): {
    id: string
    log?: string
  }
  /** With `sparesWindows`, programs that the process has opened for the user stay. */
  killProcess(args: { id: string; sparesWindows?: boolean }): Done | Failed
  sendInput(args: { id: string; input: string; appendNewline?: boolean }): Done | Failed
  getStatus(args: { id: string }): ProcessStatus
  listProcesses(): ManagedProcess[]
}

export interface ProcessEvents {
  processOutput: {
    id: string
    data: string
    port?: number
    metadata?: ProcessMetadata
    exited?: true
    /** Of a process that has ended by itself, and not because it was stopped. */
    exitCode?: number
  }
}

export interface ProcessMetadata {
  source?: string
  sessionId?: string
  toolUseId?: string
  description?: string
  /** It was started for the people of this bot's chats. */
  botId?: string
}

export interface ProcessStatus {
  running: boolean
  port?: number
  metadata?: ProcessMetadata
  createdAt?: number
  exitCode?: number
  /** A command of this system's shell that ends the process with all that it has started. */
  endedBy?: string
}

export interface ManagedProcess extends ProcessStatus {
  id: string
  command: string
  cwd: string
  createdAt: number
}
