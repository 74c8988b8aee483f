import type { ChannelClient } from '#shared/channel/client.ts'
import type { ToolContext } from './tool-types.ts'

/** The way to the files of the session. Never those of this machine when it works on another one. */
export function sessionFiles({ ipc, sshConnectionId }: ToolContext): ChannelClient {
  if (sshConnectionId) throw new Error('The files on the SSH host of this session cannot be reached.')
  return ipc
}
