/** What the user and the shell tool do with background processes. Every outcome is written into their output. */
import type { Done, Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { ProcessMetadata } from '#shared/services/processes.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import {
  appendOutput,
  type BackgroundProcess,
  type BackgroundProcesses,
  emptyProcess,
  fromListed,
  fromOutputEvent,
  putProcess,
} from './background-processes.ts'

export interface ProcessActions {
  /** Follows the host's processes; only the first call does anything. */
  initBackgroundProcessTracking(): Promise<void>
  /** Records a process that was just started. */
  registerBackgroundProcess(process: StartedProcess): void
  stopBackgroundProcess(id: string): Promise<void>
  sendBackgroundProcessInput(id: string, input: string, appendNewline?: boolean): Promise<void>
  /** Forgets the session's processes and ends them. */
  dropSessionProcesses(sessionId: string): void
  /**
   * To be called before `dropSessionProcesses`: answers the function that lists the processes again, as ended by the user.
   */
  keepSessionProcesses(sessionId: string): () => void
}

export type StartedProcess = Pick<BackgroundProcess, 'id' | 'command' | 'cwd' | 'log' | keyof ProcessMetadata>

const KEYS: Record<string, string> = { '\u0003': '^C', '\u0004': '^D' }

export function createProcessActions(
  read: () => BackgroundProcesses,
  change: (step: (processes: BackgroundProcesses) => BackgroundProcesses) => void,
): ProcessActions {
  let isTracking = false
  /** Processes of deleted sessions: what the host still reports of them must not bring them back. */
  const dropped = new Set<string>()

  const put = (id: string, step: (known: BackgroundProcess | undefined, now: number) => BackgroundProcess) =>
    change((processes) => putProcess(processes, step(processes[id], Date.now()), Date.now()))

  /** A process that was dropped while the host was asked stays dropped. */
  const putKnown = (id: string, step: (known: BackgroundProcess) => BackgroundProcess) =>
    change((processes) => {
      const known = processes[id]
      return known ? putProcess(processes, step(known), Date.now()) : processes
    })
  const note = (id: string, text: string) => putKnown(id, (known) => appendOutput(known, text))

  return {
    async initBackgroundProcessTracking() {
      if (isTracking) return
      isTracking = true
      try {
        for (const listed of await ipcClient.invoke('ProcessManager.listProcesses')) {
          put(listed.id, (known, now) => fromListed(known, listed, now))
        }
      } catch (error) {
        console.error('[AgentStore] Failed to load process list:', error)
      }
      ipcClient.on('ProcessManager.processOutput', (event) => {
        if (event.id && !dropped.has(event.id))
          put(event.id, (known, now) => fromOutputEvent(known, event, now))
      })
    },

    registerBackgroundProcess: (started) =>
      // The output of a short command, and even its end, may have arrived first.
      put(started.id, (known, now) => ({ ...(known ?? emptyProcess(started.id, now)), ...started })),

    async stopBackgroundProcess(id) {
      const failure = await failureOf(ipcClient.invoke('ProcessManager.killProcess', { id }))
      // The host reports by itself that the process has ended.
      if (failure === undefined) return putKnown(id, (known) => ({ ...known, isStoppedByUser: true }))
      const isOver = failure.includes('Process not found')
      note(id, isOver ? '\n[Process already exited]\n' : `\n[Stop failed: ${failure}]\n`)
    },

    async sendBackgroundProcessInput(id, input, appendNewline = true) {
      const failure = await failureOf(
        ipcClient.invoke('ProcessManager.sendInput', { id, input, appendNewline }),
      )
      if (failure === undefined) note(id, `\n$ ${KEYS[input] ?? input}\n`)
      else note(id, `\n[Input failed: ${failure}]\n`)
    },

    dropSessionProcesses(sessionId) {
      const isDropped = (process: BackgroundProcess) => process.sessionId === sessionId
      for (const { id } of Object.values(read()).filter(isDropped)) {
        dropped.add(id)
        ipcClient.send('ProcessManager.killProcess', { id, sparesWindows: true })
      }
      change((processes) =>
        Object.fromEntries(Object.entries(processes).filter(([, process]) => !isDropped(process))),
      )
    },

    keepSessionProcesses(sessionId) {
      const kept = Object.values(read()).filter((process) => process.sessionId === sessionId)
      const ended = kept.map((process) =>
        process.status === 'running'
          ? { ...process, status: 'stopped' as const, isStoppedByUser: true }
          : process,
      )
      return () =>
        change((processes) => ({
          ...processes,
          ...Object.fromEntries(ended.map((process) => [process.id, process])),
        }))
    },
  }
}

async function failureOf(request: Promise<Done | Failed>): Promise<string | undefined> {
  try {
    const { error } = await request
    return error === undefined ? undefined : error || 'Unknown error'
  } catch (error) {
    return errorMessage(error)
  }
}
