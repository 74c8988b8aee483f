/** Commands that go on in the background, each until it ends, is stopped, or the application quits. */
import type { ChildProcess } from 'node:child_process'
import { setImmediate } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { ManagedProcess } from '#shared/services/processes.ts'
import { endCommands } from '../commands/end-commands.ts'
import { killAllManagedProcesses } from '../commands/guard.ts'
import { sendLive } from '../commands/live-output.ts'
import { isRunning, startCommand } from '../commands/start-command.ts'
import { userEnvironment } from '../commands/user-environment.ts'
import type { Host } from '../host.ts'

interface Managed {
  record: ManagedProcess
  child?: ChildProcess
  isStopping: boolean
}

/** A server gets time to put its things in order, but two seconds after a stop it is gone. */
const GRACE_MS = 1500

export function registerProcessManagerHandlers({ channel, whenStopping }: Host): void {
  const processes = new Map<string, Managed>()
  let nextId = 1

  const follow = async (managed: Managed, env: NodeJS.ProcessEnv) => {
    const { record } = managed
    const { id, command, cwd, metadata } = record
    const close = (note: string, exitCode: number | undefined) => {
      processes.delete(id)
      const data = `\n[${note}]\n`
      channel.emit('ProcessManager.processOutput', { id, data, exited: true, exitCode, metadata })
    }
    try {
      const { child, ended } = startCommand(command, { cwd, env, stdin: 'pipe' })
      managed.child = child
      const sendRest = sendLive(child, (data) => {
        record.port ??= detectPort(data)
        channel.emit('ProcessManager.processOutput', { id, data, port: record.port, metadata })
      })
      child.stdin?.on('error', (error) => console.error(`[ProcessManager] Input of ${id}:`, error))
      const { exitCode } = await ended
      sendRest()
      close(
        managed.isStopping ? 'Process stopped by user' : `Process exited with code ${exitCode}`,
        exitCode ?? undefined,
      )
    } catch (error) {
      // The page learns the id from the answer, which has to arrive first.
      await setImmediate()
      close(`Process error: ${errorMessage(error)}`, 1)
    }
  }

  channel.serve('ProcessManager', {
    async spawnProcess({ command, cwd = process.cwd(), metadata }) {
      const env = await userEnvironment()
      const id = `proc-${nextId++}`
      const record = { id, command, cwd, metadata, createdAt: Date.now(), running: true }
      const managed = { record, isStopping: false }
      processes.set(id, managed)
      void follow(managed, env)
      return { id }
    },

    async killProcess({ id }) {
      const managed = processes.get(id)
      if (!managed) return { error: 'Process not found' }
      const leader = managed.child?.pid
      if (!leader) return { error: 'Process pid not available' }
      managed.isStopping = true
      const ending = endCommands([leader], GRACE_MS)
      try {
        // Windows may refuse. Elsewhere the process ends in its own time, and an event tells when.
        if (process.platform === 'win32') await ending
        return { success: true }
      } catch (error) {
        managed.isStopping = false
        return { error: errorMessage(error) }
      }
    },

    async sendInput({ id, input, appendNewline = true }) {
      const child = processes.get(id)?.child
      if (!processes.has(id)) return { error: 'Process not found' }
      if (child && !isRunning(child)) return { error: 'Process already exited' }
      const stdin = child?.stdin
      if (!stdin?.writable) return { error: 'Process stdin not available' }
      return new Promise((resolve) => {
        stdin.write(appendNewline ? `${input}\n` : input, (error) =>
          resolve(error ? { error: String(error) } : { success: true }),
        )
      })
    },

    getStatus({ id }) {
      const record = processes.get(id)?.record
      if (!record) return { running: false }
      const { running, port, metadata, createdAt } = record
      return { running, port, metadata, createdAt }
    },

    listProcesses: () => [...processes.values()].map(({ record }) => ({ ...record })),
  })

  whenStopping('processes', killAllManagedProcesses)
}

/** The first address of this machine that a server announces. */
function detectPort(text: string): number | undefined {
  const port = text.match(/(?:localhost|127\.0\.0\.1|0\.0\.0\.0):(\d{4,5})/)?.[1]
  return port ? Number(port) : undefined
}
