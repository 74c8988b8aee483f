/**
 * No command outlives the host, whether that quits, crashes or is killed; only the programs stay that show the user a
 * window. A small shell beside it is told which commands live and waits for the end of its input; only then does it start
 * the program that ends them. Windows has no such shell: there the host ends the commands before it quits.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { endCommands, isAlive } from './end-commands.ts'
import { HOST_MARK } from './marks.ts'

const WAIT_FOR_THE_END = `
  mark=$1; shift
  while read -r list; do living=$list; done
  # The usual end: nothing is left, and no further program has to start.
  if [ ! "$living" ] && ! grep -qs "$mark" /proc/[0-9]*/environ; then exit; fi
  # An update may have taken the program away.
  "$@" "$mark" $living || kill -KILL $(printf ' -%s' $living)`
const LEFT_BEHIND = fileURLToPath(new URL('./left-behind.ts', import.meta.url))
const CHECK_MS = 5000

const commands = new Set<number>()
let guard: ChildProcess | undefined
let nextCheck: NodeJS.Timeout | undefined

export function guardCommand(leader: number): void {
  commands.add(leader)
  tellGuard()
}

/** What an ended command has left running in the background stays guarded for as long as it lives. */
export function forgetEndedCommands(): void {
  // Once a group is gone, its number may soon belong to somebody else's program.
  for (const leader of commands) if (!isAlive(leader)) commands.delete(leader)
  tellGuard()
  clearTimeout(nextCheck)
  if (commands.size) nextCheck = setTimeout(forgetEndedCommands, CHECK_MS).unref()
}

/**
 * Ends all commands when the host ends. Windows ends the commands' shells together with it, and their children can be found
 * only through them, so there it has to wait.
 */
export async function killAllManagedProcesses(): Promise<void> {
  if (!commands.size) return
  if (process.platform === 'win32') return endCommands({ leaders: [...commands], mark: HOST_MARK }, 0)
  tellGuard()
  guard?.stdin?.end()
}

function tellGuard(): void {
  if (process.platform === 'win32') return
  guard ??= startGuard()
  guard.stdin?.write(`${[...commands].join(' ')}\n`)
}

function startGuard(): ChildProcess {
  const shell = spawn('/bin/sh', ['-c', WAIT_FOR_THE_END, 'sh', HOST_MARK, process.execPath, LEFT_BEHIND], {
    // A Ctrl-C or a closed terminal that ends the host must not reach the guard.
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const forget = () => {
    if (guard === shell) guard = undefined
  }
  shell.once('error', forget).once('exit', forget)
  shell.stdin.on('error', forget)
  return shell
}
