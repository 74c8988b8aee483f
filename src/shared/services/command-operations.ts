import type { OrFailed } from '../answers.ts'

/**
 * What can be asked about the commands of a session, on this machine or on another one: `Place` says which, where a
 * service reaches several.
 */
export interface CommandOperations<Place = unknown> {
  /** Answers when the command has ended; its output arrives as `commandOutput` under the caller's `execId`. */
  execCommand(
    args: Place & { command: string; cwd?: string; timeout?: number; execId?: string },
  ): CommandResult
  /** Ends the command with all that it has started. */
  abortCommand(args: { execId: string }): void
  /** Where commands really run: agents write them for this system and this shell. */
  describeSystem(args: Place): OrFailed<SystemDescription>
}

/** The events of every service that runs commands. */
export interface CommandEvents {
  commandOutput: { execId: string; chunk: string }
}

export interface CommandResult {
  exitCode: number
  stdout: string
  stderr: string
  /** Set when the command could not be started. */
  error?: string
}

export interface SystemDescription {
  /** In words for a model, such as "Linux", "macOS" or "Windows". */
  platform: string
  /** Such as "bash", with what a model has to know of it. */
  shell: string
  /** The folder that "~" stands for. */
  home: string
  /** A Chromium-family browser, where the commands run on a machine that has one. */
  browser?: string
}
