/** Runs a command to its end and answers what it printed. */
import type { Socket } from 'node:net'
import { constants } from 'node:os'
import type { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { CommandResult } from '#shared/services/shell.ts'
import { endCommands } from './end-commands.ts'
import { sanitizeOutput } from './sanitize-output.ts'
import { type StartedCommand, startCommand } from './start-command.ts'
import { userEnvironment } from './user-environment.ts'

interface CommandRequest {
  command: string
  cwd?: string | undefined
  /** Ends the command and everything that it has started. */
  signal: AbortSignal
  onOutput: (text: string) => boolean
}

const KEPT = { stdout: 50_000, stderr: 10_000 }
/** What a command gets for cleaning up before it is forced to end. */
const GRACE_MS = 300
/** Some processes cannot even be forced, such as one that waits for a disk which has gone. */
const GIVE_UP_MS = 2000

export async function runCommand({ command, cwd, signal, onOutput }: CommandRequest): Promise<CommandResult> {
  const kept = { stdout: '', stderr: '' }
  let started: StartedCommand | undefined
  let isAnswered = false
  const answer = (exitCode: number): CommandResult => {
    isAnswered = true
    return {
      exitCode,
      stdout: sanitizeOutput(kept.stdout, KEPT.stdout, bytesRead(started?.child.stdout)),
      stderr: sanitizeOutput(kept.stderr, KEPT.stderr, bytesRead(started?.child.stderr)),
    }
  }

  const environment = await userEnvironment()
  if (signal.aborted) return answer(1)
  try {
    started = startCommand(command, {
      cwd,
      env: { ...environment, PYTHONIOENCODING: 'utf-8', PYTHONUTF8: '1', PYTHONUNBUFFERED: '1' },
      stdin: 'ignore',
      onOutput(text, stream) {
        // What the command has left in the background may go on printing for hours.
        if (isAnswered) return false
        if (kept[stream].length < KEPT[stream]) kept[stream] += text
        return onOutput(text)
      },
    })
    const stopped = stopWhenAborted(signal, started)
    await Promise.race([started.ended, stopped])
    if (signal.aborted) {
      if (!(await stopped)) kept.stderr += '\n[Process termination timed out]'
      return answer(1)
    }
    const { exitCode, endedBy } = await started.ended
    return answer(exitCode ?? (endedBy ? 128 + constants.signals[endedBy] : 1))
  } catch (error) {
    return { ...answer(1), error: error instanceof Error ? error.message : String(error) }
  }
}

/** True once nothing of the command is left, false when that takes too long. */
function stopWhenAborted(signal: AbortSignal, { child, ended }: StartedCommand): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const stop = async () => {
      await Promise.all([ended, child.pid && endCommands([child.pid], GRACE_MS)])
      return true
    }
    signal.addEventListener('abort', () => {
      Promise.race([stop(), sleep(GIVE_UP_MS, false)]).then(resolve, reject)
    })
  })
}

/** The output streams of a child process are sockets, though their type does not say so. */
function bytesRead(stream: Readable | null | undefined): number {
  return (stream as Socket | null | undefined)?.bytesRead ?? 0
}
