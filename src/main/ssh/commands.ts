/** The commands of a server, with the same limits, stops and answers as those of this machine. */
import { errorMessage } from '#shared/error-message.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { CommandResult, SystemDescription } from '#shared/services/command-operations.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { answering } from '../answering.ts'
import { followCommand, tellNotStarted, tellStopped } from '../commands/run-command.ts'
import { createCommands, type RunningOptions } from '../commands/serve-commands.ts'
import { NO_EDITOR, PYTHON } from '../commands/start-command.ts'
import type { Host } from '../host.ts'
import { lostWhileRunning } from './failure.ts'
import type { Lines } from './lines.ts'
import { expectSharedFolders } from './shared-folders.ts'
import { startScript, unlessStopped } from './start-script.ts'
import { findSystem } from './system.ts'

/**
 * The address comes along with the connection so that a command can be held back if the connection
 * no longer leads to the server it was meant for.
 */
interface CommandRequest extends OnServer {
  command: string
  cwd?: string | undefined
}

export function createServerCommands({ channel }: Host, lines: Lines) {
  const running = new Set<Promise<CommandResult>>()
  const quitting = new AbortController()
  const commands = createCommands<CommandRequest>(
    (request, options) => {
      const signal = AbortSignal.any([options.signal, quitting.signal])
      // The callback of `finally` runs later at the earliest, so `ended` is assigned and in the
      // set before it is deleted, even if the command fails at once.
      const ended = run(lines, request, { ...options, signal }).finally(() => running.delete(ended))
      running.add(ended)
      return ended
    },
    (output) => channel.emit('SshService.commandOutput', output),
  )
  return {
    ...commands,
    describeSystem: answering(async ({ connectionId }: OnServer): Promise<SystemDescription> => {
      const { platform, shell, home } = await findSystem(lines.server(connectionId))
      return { platform, shell, home }
    }),
    /** Stops all commands, since none may go on without the application. */
    async endAll(): Promise<void> {
      // Each signal made above includes this one, so one call reaches all commands, and one that
      // is requested later starts out stopped.
      quitting.abort('The application was quit')
      await Promise.all(running)
    },
  }
}

async function run(
  lines: Lines,
  { connectionId, address, command, cwd }: CommandRequest,
  options: RunningOptions,
): Promise<CommandResult> {
  const server = lines.server(connectionId)
  const { signal } = options
  // All steps up to the start are one promise, so that a stop also ends the waiting for a slow
  // server.
  const start = async () => {
    await lines.expectAddress({ connectionId, address })
    // The shared folders matter only to a command with a folder to run in. Without `cwd` there is
    // nothing to wait for.
    const [{ env, shellPath }] = await Promise.all([
      findSystem(server),
      cwd && expectSharedFolders(server, signal),
    ])
    // The command is quoted as one argument of `-c`, so only the user's shell interprets it.
    // `exec` puts that shell in place of the one that starts it.
    return startScript(server, `exec ${quoteForShell(shellPath)} -c ${quoteForShell(command)}`, {
      cwd,
      env: { ...env, ...PYTHON, ...NO_EDITOR },
    })
  }
  try {
    const started = await unlessStopped(start(), signal)
    const result = await followCommand(started, options)
    const { exitCode, signalCode } = started.child
    // Neither an exit code nor a signal means that the end was never told, so the connection was
    // lost. The output so far is kept and the reason added. The comparison is with null because 0
    // is a proper exit code.
    if (signal.aborted || exitCode !== null || signalCode) return result
    return { ...result, stderr: `${result.stderr}\n[${errorMessage(lostWhileRunning())}]` }
  } catch (error) {
    // A stop makes the waiting above fail as well, so the signal decides whether this was a stop
    // or a failed start.
    return signal.aborted ? tellStopped(signal) : tellNotStarted(error)
  }
}
