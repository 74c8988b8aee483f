import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import { forgetEndedCommands, guardCommand } from './guard.ts'

export interface StartedCommand {
  child: ChildProcess
  /** Settles when the command is over and its output has arrived; fails when it could not start. */
  ended: Promise<Ending>
}

export interface Ending {
  exitCode: number | null
  /** The signal that ended it in place of an exit of its own. */
  endedBy: NodeJS.Signals | null
}

interface CommandOptions {
  cwd?: string | undefined
  env: NodeJS.ProcessEnv
  stdin: 'ignore' | 'pipe'
  /** Answers whether the text goes to the page, which then gets no more of this stream for one frame. */
  onOutput(text: string, stream: 'stdout' | 'stderr'): boolean
}

/** A command that prints faster than this waits, as it would for a slow terminal. The page stays usable. */
const FRAME_MS = 16
/** How long the last output may take to arrive when something in the background keeps the stream open. */
const LAST_OUTPUT_MS = 100

/** Runs a command line in the system's shell, as the leader of a process group of its own. */
export function startCommand(line: string, { cwd, env, stdin, onOutput }: CommandOptions): StartedCommand {
  const isWindows = process.platform === 'win32'
  // Windows' own programs write UTF-8 only after this.
  const child = spawn(isWindows ? `chcp 65001 >nul & ${line}` : line, {
    shell: true,
    cwd,
    env,
    stdio: [stdin, 'pipe', 'pipe'],
    detached: !isWindows,
    windowsHide: true,
  })
  if (child.pid) guardCommand(child.pid)
  for (const name of ['stdout', 'stderr'] as const) {
    const stream = child[name]
    // Characters that are split between two pieces arrive whole.
    stream?.setEncoding('utf8').on('data', (text: string) => {
      const isRunning = child.exitCode === null && child.signalCode === null
      if (!onOutput(text, name) || !isRunning) return
      stream.pause()
      setTimeout(() => stream.resume(), FRAME_MS)
    })
  }

  const ended = new Promise<Ending>((resolve, reject) => {
    child.once('error', (error: NodeJS.ErrnoException) => {
      const isFolderMissing = error.code === 'ENOENT' && cwd !== undefined && !existsSync(cwd)
      reject(isFolderMissing ? new Error(`The working folder does not exist: ${cwd}`) : error)
    })
    child.once('close', (exitCode, endedBy) => resolve({ exitCode, endedBy }))
    child.once('exit', async (exitCode, endedBy) => {
      // `server & echo started` is over although the server goes on and keeps the output open.
      await sleep(LAST_OUTPUT_MS)
      await setImmediate()
      resolve({ exitCode, endedBy })
    })
  })
  ended.then(forgetEndedCommands, forgetEndedCommands)
  return { child, ended }
}
