import type { CommandEvents, CommandOperations } from './command-operations.ts'

/** The commands of this machine, and what its desktop opens. */
export interface ShellService extends CommandOperations {
  /** An empty text when the system opened the path, else its error text. */
  openLocalPath(path: string): string
  /** Opens http and https addresses in the user's browser and ignores every other. */
  openUrl(url: string): void
}

export type ShellEvents = CommandEvents
