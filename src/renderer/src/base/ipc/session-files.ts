import type { ChannelClient } from '#shared/channel/client.ts'
import type { FileOperations } from '#shared/services/file-operations.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { ipcClient } from './ipc-client.ts'

/** Where a session works: on the server of a saved connection, or else on this machine. */
export interface SessionPlace {
  sshConnectionId?: string | undefined
  /** The server's address when the work began: the work belongs there, though the connection may be edited meanwhile. */
  serverAddress?: string | undefined
  ipc?: ChannelClient
}

/** Failures of the files come as values, with a `code`; only a broken channel and an abort throw. */
type SessionFiles = <Verb extends keyof FileOperations>(
  verb: Verb,
  args: Parameters<FileOperations[Verb]>[0],
  signal?: AbortSignal,
) => Promise<ReturnType<FileOperations[Verb]>>

/**
 * The way to the files of a session, for tools, previews and panels alike. Never to those of this machine when it
 * works on another one.
 */
export function sessionFiles({
  sshConnectionId,
  serverAddress,
  ipc = ipcClient,
}: SessionPlace): SessionFiles {
  // `FileOperations` and the services have the same types, but the compiler cannot tell that while `verb` may be any.
  const invoke = ipc.invoke as (name: string, args: unknown, signal?: AbortSignal) => Promise<never>
  if (!sshConnectionId) return (verb, args, signal) => invoke(`FsService.${verb}`, args, signal)
  const server: OnServer = { connectionId: sshConnectionId, address: serverAddress }
  return async (verb, args, signal) => {
    const answer = await invoke(`SshService.${verb}`, { ...args, ...server }, signal)
    if (CHANGING.has(verb)) tellChanged(sshConnectionId, args)
    return answer
  }
}

const CHANGING = new Set<keyof FileOperations>([
  'writeFile',
  'writeFileBinary',
  'makeDir',
  'deletePath',
  'movePath',
])

type ChangeListener = (sshConnectionId: string, path: string) => void

const listeners = new Set<ChangeListener>()

/**
 * Servers do not report changes of their files. So the page itself tells what agents and the user change there through it.
 */
export function onServerFileChanged(listener: ChangeListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** A command may have changed anything: its path is empty. */
export const tellCommandEnded = (sshConnectionId: string) => tellChanged(sshConnectionId, { path: '' })

function tellChanged(sshConnectionId: string, { path, from, to }: Record<string, unknown>): void {
  for (const changed of [path, from, to]) {
    if (typeof changed === 'string') for (const listener of listeners) listener(sshConnectionId, changed)
  }
}
