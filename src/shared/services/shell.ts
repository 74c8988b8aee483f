import type { Failed } from '../answers.ts'
import type { CommandEvents, CommandOperations } from './command-operations.ts'

/** The commands of this machine, and what its desktop opens. */
export interface ShellService extends CommandOperations {
  /** Answers the system's reason when the path did not open. */
  openLocalPath(path: string): Failed | undefined
  /** Opens web and mail addresses in the user's own programs, and no others. Answers why one did not open. */
  openUrl(url: string): Failed | undefined
}

export type ShellEvents = CommandEvents
