import type { ChannelClient } from '#shared/channel/client.ts'
import type { FileOperations } from '#shared/services/file-operations.ts'
import { ipcClient } from './ipc-client.ts'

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
  ipc = ipcClient,
}: {
  sshConnectionId?: string | undefined
  ipc?: ChannelClient
}): SessionFiles {
  if (sshConnectionId) throw new Error('The files on the SSH host of this session cannot be reached.')
  // The compiler does not see that the two contracts agree while the verb is open.
  const invoke = ipc.invoke as (name: string, args: unknown, signal?: AbortSignal) => Promise<never>
  return (verb, args, signal) => invoke(`FsService.${verb}`, args, signal)
}
