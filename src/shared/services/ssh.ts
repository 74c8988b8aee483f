/**
 * Folders on other machines: their files, their commands and their terminals, over connections that the user has
 * saved. Files and commands need no terminal: the first request connects, and after a lost line the next one does.
 */
import type { Done, Failed, FailureWords, OrFailed } from '../answers.ts'
import type { CommandEvents, CommandOperations } from './command-operations.ts'
import type { FileOperations } from './file-operations.ts'

/**
 * Stands in every request about a session's files and commands that goes to another machine. Paths there have "/"
 * between their parts; "~" is the user's home folder, and `realPath` tells the whole path, which is what a session keeps.
 */
export interface OnServer {
  /** Of a saved connection. */
  connectionId: string
  /**
   * Where the connection led when the work began, as `addressOf` writes it. Once it leads elsewhere, this fails and nothing
   * is done there.
   */
  address?: string | undefined
}

/** A failure of the connection itself has a `code` of `SshFailureCode`, whatever was asked for. */
export interface SshService extends FileOperations<OnServer>, CommandOperations<OnServer> {
  /** In the user's order, like the connections. */
  listGroups(): SshGroup[]
  listConnections(): SshConnection[]
  createGroup(group: { id: string; name: string; sortOrder?: number }): Done | Failed
  updateGroup(args: { id: string; name?: string; sortOrder?: number }): Done | Failed
  /** The group's connections stay, in no group. */
  deleteGroup(args: { id: string }): Done | Failed
  /** What is left out has its usual value. */
  createConnection(
    connection: { id: string; name: string; host: string; username: string } & SshConnectionChange,
  ): Done | Failed
  /** What is left out stays as it is; an empty or null password or passphrase is forgotten. */
  updateConnection(args: { id: string } & SshConnectionChange): Done | Failed
  /** Ends its terminals too. */
  deleteConnection(args: { id: string }): Done | Failed
  testConnection(args: { id: string }): Done | Failed
  /** Lets the user sign in without a password from then on. */
  installPublicKey(args: OnServer & { publicKey: string }): Done | Failed
  /**
   * To be called once the user has compared the keys that `hostKeyChanged` told. `key` is the one that they trust now, in
   * place of the earlier ones or, where several machines have one name, beside them.
   */
  trustHostKey(args: { host: string; port: number; key: string; isOneOfSeveral?: boolean }): Done | Failed

  /**
   * Opens a terminal under an id of the caller's. One whose line was lost is connected again under its old id, and goes
   * on below what it has printed. Answers once its shell is there; cancelling the request ends the attempt.
   */
  connect(args: OnServer & { sessionId: string }): Done | Failed
  /** Ends the terminal with whatever runs in it, or gives up one that was lost. */
  disconnect(args: { sessionId: string }): Done
  /** All terminals that are being connected, are connected or were lost. Closing a tab ends none. */
  listSessions(): SshSessionInfo[]
  /** `data` is binary where the terminal's widget gives bytes. */
  sendInput(args: { sessionId: string; data: string | Uint8Array }): void
  /** The size also holds for the later shells of the terminal. */
  resizeTerminal(args: { sessionId: string; cols: number; rows: number }): void
  /**
   * Answers the last megabyte that the terminal has printed; what it prints from then on arrives as `terminalOutput`, until
   * `unwatchTerminal`. Some of it may overtake the answer, and `end` tells where it belongs. Each answer and event is
   * confirmed once it has been drawn: a terminal that prints faster waits, and so can be stopped at once.
   */
  watchTerminal(args: { sessionId: string }): OrFailed<TerminalOutput>
  unwatchTerminal(args: { sessionId: string }): void
  /** `end` as it came with the output. */
  confirmOutput(args: { sessionId: string; end: number }): void

  /**
   * Answers at once; the rest arrives as `uploadEvent` under the caller's id. A folder is packed here and unpacked
   * there. Where something of this name exists already, it fails with the code EEXIST unless `replaces` is set: then
   * a file is replaced, and a folder keeps what the new one does not have.
   */
  startUpload(
    args: OnServer & { taskId: string; localPath: string; remoteDir: string; replaces?: boolean },
  ): Done | Failed
  /**
   * Answers once the upload has ended. Nothing of it stays on the server, unless it was already being moved into its place:
   * then all of it is there.
   */
  cancelUpload(args: { taskId: string }): Done | Failed
  /** Answers once the whole file is there; until then, `localPath` is as it was. */
  downloadFile(args: OnServer & { remotePath: string; localPath: string }): Done | Failed
  /**
   * Answers another mark whenever the file has changed: servers do not report changes, and reading the whole file each time
   * would take long.
   */
  markFile(args: OnServer & { path: string }): OrFailed<{ mark: string }>
  /** Packs a folder into a new archive beside it. */
  zipDir(args: OnServer & { path: string }): OrFailed<{ outputPath: string }>
}

export interface SshEvents extends CommandEvents {
  /** Groups or connections have changed, here or in the file. */
  configChanged: Record<string, never>
  sessionStatus: SshSessionInfo
  terminalOutput: { sessionId: string } & TerminalOutput
  uploadEvent: SshUploadEvent
  /**
   * A connection was refused, since the server has shown another key than before. Nothing was sent to it. Comes with
   * each attempt, whoever has made it.
   */
  hostKeyChanged: ChangedHostKey
}

export interface SshGroup {
  id: string
  name: string
  sortOrder: number
  /** In milliseconds, like all times here. */
  createdAt: number
  updatedAt: number
}

/** Without its password and passphrase, which never leave the host. */
export interface SshConnection {
  id: string
  groupId: string | null
  name: string
  host: string
  port: number
  username: string
  authType: SshAuthType
  /** Of a file on this machine. */
  privateKeyPath: string | null
  /** Typed into every new terminal, in its default directory. */
  startupCommand: string | null
  /** Where terminals begin, and what is proposed as a working folder. */
  defaultDirectory: string | null
  /** Such as "user@host:22"; several with commas between them, the nearest first. */
  proxyJump: string | null
  /** In seconds; 0 for none. */
  keepAliveInterval: number
  sortOrder: number
  lastConnectedAt: number | null
  createdAt: number
  updatedAt: number
}

export type SshAuthType = 'password' | 'privateKey' | 'agent'

export type SshConnectionChange = Partial<
  Omit<SshConnection, 'id' | 'lastConnectedAt' | 'createdAt' | 'updatedAt'> & {
    password: string | null
    passphrase: string | null
  }
>

/**
 * - NO_CONNECTION: it is not saved any more
 * - UNREACHABLE: no such machine, no answer, or no SSH server there
 * - HOST_KEY_CHANGED: see `hostKeyChanged`
 * - KEY_UNREADABLE: the file of the private key is missing or damaged
 * - KEY_LOCKED: the passphrase of the private key is missing or wrong
 * - SIGN_IN_MISSING: no password is saved, or no SSH agent runs
 * - SIGN_IN_REFUSED: the server does not accept the password or key
 * - SIGN_IN_OTHER: the server wants a key in place of a password, or more than one of them
 * - CONNECTION_LOST: it was there, and what was asked for may have been done or not
 * - LEADS_ELSEWHERE: its user, host or port has changed since the work or the terminal there began
 */
export type SshFailureCode =
  | 'NO_CONNECTION'
  | 'UNREACHABLE'
  | 'HOST_KEY_CHANGED'
  | 'KEY_UNREADABLE'
  | 'KEY_LOCKED'
  | 'SIGN_IN_MISSING'
  | 'SIGN_IN_REFUSED'
  | 'SIGN_IN_OTHER'
  | 'CONNECTION_LOST'
  | 'LEADS_ELSEWHERE'

/** The `reason` in the `words` of a connection's failure. Only frequent failures have one. */
export type SshFailureReason =
  | 'noSuchHost'
  | 'notLookedUp'
  | 'noServer'
  | 'noNetwork'
  | 'noAnswer'
  | 'notFromJumpHost'
  | 'noJumpHost'
  | 'jumpHostNotSaved'
  | 'noPassword'
  | 'noAgent'
  | 'noKeyChosen'
  | 'noKeyFile'
  | 'unknownForm'
  | 'publicKey'
  | 'noPassphrase'
  | 'otherPassphrase'
  | 'takesNoPasswords'
  | 'takesNoKeys'
  | 'wantsMore'
  | 'wantsMoreThanPassword'
  | 'passwordRefused'
  | 'passwordOrCodeRefused'
  | 'keyRefused'
  | 'lost'
  | 'closed'
  | 'leadsElsewhere'
  | 'terminalClosed'
  | 'commandRefused'
  | 'otherFolders'
  | 'shellPrints'
  | 'tooFewSessions'

export interface SshSessionInfo {
  sessionId: string
  connectionId: string
  /** Where the terminal was connected, such as "user@host:22": the saved connection may lead elsewhere by now. */
  address?: string | undefined
  /**
   * "error": it could not be connected, or its line was lost; it keeps its output, and `connect` brings it back.
   * "disconnected": it has ended, by `exit` or `disconnect`, and is gone with this event.
   */
  status: 'connecting' | 'connected' | 'error' | 'disconnected'
  error?: string | undefined
  code?: SshFailureCode | undefined
  words?: FailureWords | undefined
}

export interface TerminalOutput {
  data: Uint8Array
  /** How many bytes the terminal has printed in all, with these. */
  end: number
}

export interface SshUploadEvent {
  taskId: string
  connectionId: string
  /** Of the file or folder. */
  name: string
  isFolder: boolean
  remoteDir: string
  /** An upload ends with one of the last three. */
  stage: 'compress' | 'upload' | 'remote_unzip' | 'cleanup' | 'done' | 'error' | 'canceled'
  /** Of "compress" in files and folders, of "upload" in bytes. */
  progress?: { current: number; total: number; percent: number } | undefined
  /** What went wrong, as other failures tell it. */
  message?: string | undefined
  code?: string | undefined
  words?: FailureWords | undefined
}

export interface ChangedHostKey {
  connectionId: string
  /** Of the connection, or of a jump host on the way to it. */
  host: string
  port: number
  /** Fingerprints, as `ssh` shows them. */
  before: string
  now: string
}
