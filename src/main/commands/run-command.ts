/** Runs a command to its end and answers what it printed. */
import type { Socket } from 'node:net'
import type { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { CommandResult } from '#shared/services/command-operations.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { sendLive } from './live-output.ts'
import { sanitizeOutput } from './sanitize-output.ts'
import type { RunningOptions } from './serve-commands.ts'
import { type FollowedProcess, type StartedCommand, startCommand, toExitCode } from './start-command.ts'
import { userPlace } from './user-environment.ts'

interface CommandRequest {
  command: string
  cwd?: string | undefined
}

/**
 * How much output is sent while a command runs. Nobody reads what it prints for minutes, but the page would have to keep it
 * all.
 */
const SENT_LIVE = 1_000_000
/** What a command gets for cleaning up before it is forced to end. */
const GRACE_MS = 300
/**
 * How long to wait for the end of a stopped command. Some processes cannot even be forced to end, such as one that waits for
 * a disk which has gone.
 */
const GIVE_UP_MS = 2000

export async function runCommand(
  { command, cwd }: CommandRequest,
  options: RunningOptions,
): Promise<CommandResult> {
  const { signal } = options
  try {
    // The environment comes from the user's shell, which may be slow to answer. The command can be stopped meanwhile.
    const place = await unlessAborted(userPlace(cwd), signal)
    // `unlessAborted` may still give an answer when the signal aborts in the same moment.
    if (!place || signal.aborted) return tellStopped(signal)
    return await followCommand(startCommand(command, { ...place, stdin: 'ignore' }), options)
  } catch (error) {
    return tellNotStarted(error)
  }
}

/** Answers when it has ended, or was stopped. Fails when it could not start. */
export async function followCommand(
  started: StartedCommand<FollowedProcess>,
  { signal, send }: RunningOptions,
): Promise<CommandResult> {
  const stdout = keepOutput(started.child.stdout, 50_000)
  const stderr = keepOutput(started.child.stderr, 10_000)
  const sendRest = sendLive(started.child, { send, limit: SENT_LIVE })
  const { stopped, stopListening } = stopWhenAborted(signal, started)
  await Promise.race([started.ended, stopped]).finally(stopListening)
  const goesOn = signal.aborted && !(await stopped)
  sendRest()
  return {
    exitCode: signal.aborted ? 1 : toExitCode(await started.ended),
    stdout: stdout(),
    stderr: stderr() + tellReason(signal) + (goesOn ? '\n[Process termination timed out]' : ''),
  }
}

/** The result of a command that was stopped before it began. */
export const tellStopped = (signal: AbortSignal): CommandResult => ({
  exitCode: 1,
  stdout: '',
  stderr: tellReason(signal),
})

export const tellNotStarted = (error: unknown): CommandResult => ({
  exitCode: 1,
  stdout: '',
  stderr: '',
  error: errorMessage(error),
})

/** Says why a command was stopped, so that nobody takes a cut output for the whole. */
function tellReason({ aborted, reason }: AbortSignal): string {
  return aborted && typeof reason === 'string' ? `\n[${reason}]` : ''
}

/** Answers the function that gives what was printed until then. */
function keepOutput(stream: Readable | null, limit: number): () => string {
  let text = ''
  stream?.on('data', (piece: string) => {
    if (text.length < limit) text += piece
  })
  // The output streams of a child process are sockets, though their type does not say so.
  return () => sanitizeOutput(text, limit, (stream as Socket | null)?.bytesRead ?? 0)
}

/**
 * `stopped` is true once nothing of the command is left, and false when that takes too long. `stopListening` is for when the
 * command has ended: a signal that lives as long as the application would otherwise keep each command in memory.
 */
function stopWhenAborted(
  signal: AbortSignal,
  { end, ended }: StartedCommand<FollowedProcess>,
): { stopped: Promise<boolean>; stopListening: () => void } {
  const { promise: stopped, resolve } = Promise.withResolvers<boolean>()
  const stop = async () => {
    // Windows may refuse to end a command.
    await end(GRACE_MS).catch((error) => console.error('[Shell]', error))
    await ended
    return true
  }
  const onAbort = () => resolve(Promise.race([stop(), sleep(GIVE_UP_MS, false)]))
  signal.addEventListener('abort', onAbort)
  return { stopped, stopListening: () => signal.removeEventListener('abort', onAbort) }
}
