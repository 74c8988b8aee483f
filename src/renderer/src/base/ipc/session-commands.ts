import type { OrFailed } from '#shared/answers.ts'
import type {
  CommandOperations,
  CommandResult,
  SystemDescription,
} from '#shared/services/command-operations.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { ipcClient } from './ipc-client.ts'
import { type SessionPlace, tellCommandEnded } from './session-files.ts'

interface SessionCommands {
  /** `onOutput` gets what the command prints while it runs. */
  run(request: CommandRequest, onOutput: (chunk: string) => void): Promise<CommandResult>
  stop(execId: string): void
  describeSystem(): Promise<OrFailed<SystemDescription>>
}

type CommandRequest = Parameters<CommandOperations['execCommand']>[0] & { execId: string }

/** The way to the commands of a session. None that is meant for another machine ever runs on this one. */
export function sessionCommands({
  sshConnectionId,
  serverAddress,
  ipc = ipcClient,
}: SessionPlace): SessionCommands {
  const server: OnServer | undefined = sshConnectionId
    ? { connectionId: sshConnectionId, address: serverAddress }
    : undefined
  // The services of this machine and of servers name these operations alike.
  const nameOf = <Name extends string>(name: Name) =>
    (server ? `SshService.${name}` : `ShellService.${name}`) as `ShellService.${Name}`
  return {
    async run(request, onOutput) {
      const stopListening = ipc.on(nameOf('commandOutput'), ({ execId, chunk }) => {
        if (execId === request.execId) onOutput(chunk)
      })
      try {
        return await ipc.invoke(nameOf('execCommand'), { ...request, ...server })
      } finally {
        stopListening()
        if (sshConnectionId) tellCommandEnded(sshConnectionId)
      }
    },
    stop: (execId) => ipc.send(nameOf('abortCommand'), { execId }),
    describeSystem: () => ipc.invoke(nameOf('describeSystem'), { ...server }),
  }
}
