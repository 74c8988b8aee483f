import { lostWhileRunning } from './failure.ts'
import type { Server } from './server.ts'
import { startScript, unlessStopped } from './start-script.ts'

interface RunOptions {
  signal?: AbortSignal | undefined
  /** Gets what the script prints, piece by piece: a letter for each byte, since nobody knows in which encoding a file is. */
  onOutput?(bytes: string): void
}

/**
 * Runs a script that this application itself needs. Fails with what the script says about its errors, and its `exitCode`.
 */
export async function runScript(
  server: Server,
  script: string,
  { signal, onOutput = () => undefined }: RunOptions = {},
): Promise<void> {
  signal?.throwIfAborted()
  const starting = startScript(server, script, { env: { LC_ALL: 'C.UTF-8' }, encoding: 'latin1' })
  const { child, ended, end } = await (signal ? unlessStopped(starting, signal) : starting)
  let errors = ''
  child.stdout?.on('data', onOutput)
  child.stderr?.on('data', (text: string) => {
    if (errors.length < MOST_ERRORS) errors += text
  })
  // What the script has left in the background may go on printing, and would keep these listeners in memory with all that
  // they hold.
  const leave = () => {
    for (const output of [child.stdout, child.stderr]) output?.removeAllListeners('data')
  }
  const stop = () => {
    leave()
    return end(0).catch((error) => console.error('[SSH]', error))
  }
  signal?.addEventListener('abort', stop)
  try {
    const { exitCode, endedBy } = await ended
    signal?.throwIfAborted()
    if (exitCode === null && !endedBy) throw lostWhileRunning()
    if (exitCode !== 0) {
      throw Object.assign(new Error(errors.trim() || `It ended with ${exitCode ?? endedBy}.`), { exitCode })
    }
  } finally {
    signal?.removeEventListener('abort', stop)
    leave()
  }
}

const MOST_ERRORS = 10_000
