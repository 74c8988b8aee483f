import { isUtf8 } from 'node:buffer'
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { constants } from 'node:os'
import type { Readable } from 'node:stream'
import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import { isChinese } from '../../../resources/skills-shared/old-chinese.mjs'
import { endCommands } from './end-commands.ts'
import { forgetEndedCommands, guardCommand } from './guard.ts'
import { markCommand } from './marks.ts'
import { SYSTEM_SHELL } from './system-shell.ts'
import { toWindowsLine } from './windows-line.ts'

export interface StartedCommand<Child = ChildProcess> {
  /** Its output streams give text. */
  child: Child
  /** Settles when the command is over and its output has arrived; fails when it could not start. */
  ended: Promise<Ending>
  /**
   * Asks it to end, together with everything that it has started, and forces what is left after `grace`. Settles when
   * nothing is; on Windows it fails with the reason when the system refuses.
   */
  end(grace: number, sparesWindows?: boolean): Promise<void>
}

/** As much of a process as it takes to follow one, on whatever machine it runs. */
export type FollowedProcess = Pick<ChildProcess, 'stdout' | 'stderr' | 'exitCode' | 'signalCode'>

export interface Ending {
  exitCode: number | null
  /** The signal that ended it in place of an exit of its own. */
  endedBy: NodeJS.Signals | null
}

/** One number, as shells tell it, also for a command that a signal has ended. */
export function toExitCode({ exitCode, endedBy }: Ending): number {
  return exitCode ?? (endedBy ? 128 + constants.signals[endedBy] : 1)
}

interface CommandOptions {
  cwd?: string | undefined
  env: NodeJS.ProcessEnv
  stdin: 'ignore' | 'pipe'
}

/** How long the last output may take to arrive when something in the background keeps the stream open. */
const LAST_OUTPUT_MS = 100

/** Without a terminal, Python would keep what it prints to itself for long. */
export const PYTHON = { PYTHONIOENCODING: 'utf-8', PYTHONUTF8: '1', PYTHONUNBUFFERED: '1' }

/**
 * For "git rebase --continue" and its like, git would open the user's editor, and wait for it. `true` leaves the text as it
 * is. Git's own settings come before `EDITOR`, so `core.editor` leads to that variable: any editor that a command names
 * there runs.
 */
export const NO_EDITOR = {
  EDITOR: 'true',
  GIT_CONFIG_COUNT: '1',
  GIT_CONFIG_KEY_0: 'core.editor',
  GIT_CONFIG_VALUE_0: 'sh -c "$EDITOR \\"\\$@\\"" -',
}

/** Runs a command line in the system's shell, as the leader of a process group of its own. */
export function startCommand(line: string, { cwd, env: environment, stdin }: CommandOptions): StartedCommand {
  const isWindows = process.platform === 'win32'
  const { mark, env } = markCommand({ ...NO_EDITOR, ...environment, ...PYTHON })
  const child = spawn(isWindows ? toWindowsLine(line) : line, {
    shell: SYSTEM_SHELL,
    cwd,
    env,
    stdio: [stdin, 'pipe', 'pipe'],
    detached: !isWindows,
    windowsHide: true,
  })
  if (child.pid) guardCommand(child.pid)
  for (const stream of [child.stdout, child.stderr]) {
    if (stream && isWindows) turnIntoUtf8(stream)
    // Characters that are split between two pieces arrive whole. What nobody reads is thrown away, or the
    // command would get stuck.
    stream?.setEncoding('utf8').resume()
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
  const end = async (grace: number, sparesWindows = false) => {
    // Windows finds what a command has started only through its shell, while that still runs. Later, the shell's number may
    // belong to somebody else's program.
    const canBeFound = !isWindows || isRunning(child)
    if (child.pid && canBeFound) await endCommands({ leaders: [child.pid], mark, sparesWindows }, grace)
  }
  return { child, ended, end }
}

/** On a Chinese Windows, Java and older programs print in the encoding from before Unicode. */
function turnIntoUtf8(stream: Readable): void {
  const push = stream.push.bind(stream)
  let cut = Buffer.alloc(0)
  stream.push = (piece: Buffer | null) => {
    if (!piece) {
      if (cut.length) push(cut)
      return push(null)
    }
    const bytes = Buffer.concat([cut, piece])
    const end = bytes.length - countCut(bytes.subarray(bytes.lastIndexOf('\n') + 1))
    cut = bytes.subarray(end)
    return push(toUtf8(bytes.subarray(0, end)))
  }
}

/** How many bytes at the end begin a letter that goes on in the next piece. */
function countCut(bytes: Buffer): number {
  const cuts = [0, 1, 2, 3].filter((cut) => bytes.subarray(-cut || bytes.length).every((byte) => byte > 0x7f))
  const find = (isText: (bytes: Buffer) => boolean) =>
    cuts.find((cut) => isText(bytes.subarray(0, bytes.length - cut)))
  return find(isUtf8) ?? find(isChinese) ?? 0
}

/** Looks at each line by itself, since some programs of a command may print UTF-8, and others not. */
function toUtf8(bytes: Buffer): Buffer {
  if (isUtf8(bytes)) return bytes
  const lines = bytes.toString('latin1').split('\n')
  const isOld = (line: string) => !isUtf8(Buffer.from(line, 'latin1'))
  const old = Buffer.from(lines.filter(isOld).join('\n'), 'latin1')
  if (!isChinese(old)) return bytes
  const read = new TextDecoder('gb18030').decode(old).split('\n')
  return Buffer.from(
    lines.map((line) => (isOld(line) ? read.shift() : Buffer.from(line, 'latin1').toString())).join('\n'),
  )
}

export function isRunning({ exitCode, signalCode }: FollowedProcess): boolean {
  return exitCode === null && signalCode === null
}
