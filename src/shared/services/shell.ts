export interface ShellService {
  /** Answers when the command has ended; its output arrives as `commandOutput` under the caller's `execId`. */
  execCommand(args: { command: string; cwd?: string; timeout?: number; execId?: string }): CommandResult
  abortCommand(args: { execId: string }): void
  /** An empty text when the system opened the path, else its error text. */
  openLocalPath(path: string): string
  /** Opens http and https addresses in the user's browser and ignores every other. */
  openUrl(url: string): void
}

export interface ShellEvents {
  commandOutput: { execId: string; chunk: string }
}

export interface CommandResult {
  exitCode: number
  stdout: string
  stderr: string
  /** Set when the command could not be started. */
  error?: string
}
