/** Commands that go on in the background, each until it ends, is stopped, or the application quits. */
import { setImmediate } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { ManagedProcess } from '#shared/services/processes.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { interruptCommand } from '../commands/end-commands.ts'
import { killAllManagedProcesses } from '../commands/guard.ts'
import { sendLive } from '../commands/live-output.ts'
import { disconnectDrives } from '../commands/network-drives.ts'
import { logOutput, nameLog } from '../commands/output-log.ts'
import { isRunning, type StartedCommand, startCommand, toExitCode } from '../commands/start-command.ts'
import { userPlace } from '../commands/user-environment.ts'
import type { Host } from '../host.ts'

interface Managed {
  record: ManagedProcess
  log: string | undefined
  isStopping: boolean
  /** Missing until the user's PATH is known. */
  command?: StartedCommand
  /** Settles when there is a command, or never will be one. */
  begun: PromiseWithResolvers<void>
  /** Aborts the wait for the PATH. */
  givenUp: AbortController
}

/** A server gets time to put its things in order, but two seconds after a stop it is gone. */
const GRACE_MS = 1500
/** Exit codes of commands that were ended by Ctrl+C (SIGINT) or by a request to end (SIGTERM). */
const STOPPED = [130, 143]
const CTRL_C = '\u0003'
const CTRL_D = '\u0004'

export function registerProcessManagerHandlers({ channel, whenStopping }: Host): void {
  const processes = new Map<string, Managed>()
  let nextId = 1

  const follow = async (managed: Managed) => {
    const { record, log, begun, givenUp } = managed
    const { id, command, cwd, metadata } = record
    const close = (note: string, exitCode: number | undefined) => {
      processes.delete(id)
      begun.resolve()
      const data = `\n[${note}]\n`
      channel.emit('ProcessManager.processOutput', { id, data, exited: true, exitCode, metadata })
    }
    try {
      const place = await unlessAborted(userPlace(cwd), givenUp.signal)
      if (!place || givenUp.signal.aborted) return close('Process stopped by user', undefined)
      managed.command = startCommand(command, { ...place, stdin: 'pipe' })
      begun.resolve()
      const { child, ended } = managed.command
      const endLog = log === undefined ? () => undefined : logOutput(log, child)
      const sendRest = sendLive(child, {
        isBehind: channel.isBehind,
        send(data) {
          record.port ??= detectPort(data)
          channel.emit('ProcessManager.processOutput', { id, data, port: record.port, metadata })
        },
      })
      child.stdin?.on('error', (error) => console.error(`[ProcessManager] Input of ${id}:`, error))
      const exitCode = toExitCode(await ended.finally(endLog))
      sendRest()
      if (managed.isStopping) close('Process stopped by user', undefined)
      else if (STOPPED.includes(exitCode)) close('Process stopped', undefined)
      else close(`Process exited with code ${exitCode}`, exitCode)
    } catch (error) {
      // The page learns the id from the answer of `spawnProcess`, which has to arrive first.
      await setImmediate()
      close(`Process error: ${errorMessage(error)}`, 1)
    }
  }

  channel.serve('ProcessManager', {
    async spawnProcess({ command, cwd = process.cwd(), metadata }) {
      const id = `proc-${nextId++}`
      const managed: Managed = {
        log: await nameLog(),
        record: { id, command, cwd, metadata, createdAt: Date.now(), running: true },
        isStopping: false,
        begun: Promise.withResolvers(),
        givenUp: new AbortController(),
      }
      processes.set(id, managed)
      void follow(managed)
      return { id, ...(managed.log !== undefined && { log: managed.log }) }
    },

    async killProcess({ id, sparesWindows }) {
      const managed = processes.get(id)
      if (!managed) return { error: 'Process not found' }
      managed.givenUp.abort()
      const { command } = managed
      if (!command) return { success: true }
      if (!command.child.pid) return { error: 'Process pid not available' }
      managed.isStopping = true
      const ending = command.end(GRACE_MS, sparesWindows)
      try {
        // Windows may refuse to end a command. Elsewhere the command ends in its own time, and an event tells when.
        if (process.platform === 'win32') await ending
        return { success: true }
      } catch (error) {
        managed.isStopping = false
        return { error: errorMessage(error) }
      }
    },

    async sendInput({ id, input, appendNewline = true }) {
      const managed = processes.get(id)
      await managed?.begun.promise
      if (!managed || !processes.has(id)) return { error: 'Process not found' }
      const child = managed.command?.child
      if (child && !isRunning(child)) return { error: 'Process already exited' }
      // Only a terminal turns Ctrl+C into a signal, so the signal is sent here.
      if (input === CTRL_C && child?.pid && interruptCommand(child.pid)) return { success: true }
      const stdin = child?.stdin
      if (!stdin?.writable) return { error: 'Process stdin not available' }
      // Ctrl+D, too, ends the input only in a terminal.
      if (input === CTRL_D) {
        stdin.end()
        return { success: true }
      }
      return new Promise((resolve) => {
        stdin.write(appendNewline ? `${input}\n` : input, (error) =>
          resolve(error ? { error: String(error) } : { success: true }),
        )
      })
    },

    getStatus({ id }) {
      const managed = processes.get(id)
      if (!managed) return { running: false }
      const { running, port, metadata, createdAt } = managed.record
      const pid = managed.command?.child.pid
      const endedBy = process.platform === 'win32' ? `taskkill /T /F /PID ${pid}` : `kill -- -${pid}`
      return { running, port, metadata, createdAt, ...(pid && { endedBy }) }
    },

    listProcesses: () => [...processes.values()].map(({ record }) => ({ ...record })),
  })

  whenStopping('processes', () => killAllManagedProcesses().finally(disconnectDrives))
}

/** The port of the first address on this machine that a server prints. */
function detectPort(text: string): number | undefined {
  const port = text.match(/(?:localhost|127\.0\.0\.1|0\.0\.0\.0):(\d{4,5})/)?.[1]
  return port ? Number(port) : undefined
}
