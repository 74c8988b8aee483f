/** Folders on other machines: their files, their commands and their terminals. */
export type SshService = object
export type SshEvents = object

/**
 * Stands in every request about a session's files and commands that goes to another machine: this service answers
 * `FileOperations<OnServer>` and `CommandOperations<OnServer>`, and tells `CommandEvents`.
 */
export interface OnServer {
  /** Of a saved connection. */
  connectionId: string
}
