/**
 * A command is more than its shell: whatever it has started has to end with it. Each command leads a session of its
 * own, programs such as `timeout` open further process groups inside it, and others leave it altogether: those are
 * found by the command's mark.
 */
import { type ExecException, exec } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { listProcesses, listProcessesOnScreen, type SystemProcess } from './system-processes.ts'

export interface Commands {
  /** The process numbers of the commands' shells. */
  leaders: number[]
  /** The mark in their environment. For several commands, what their marks have in common. */
  mark: string
  /**
   * Programs that show a window stay: an agent has opened them for the user, who may not have saved what he has
   * written there. Whoever stops a command wants an end of these, too.
   */
  sparesWindows?: boolean
}

/** How long a process may take to go once it was forced to. */
const FORCED_MS = 1000

/** Asks the commands to end, forces them after `grace`, and answers when nothing but what is spared is left. */
export async function endCommands(
  { leaders, mark, sparesWindows = false }: Commands,
  grace: number,
): Promise<void> {
  if (process.platform === 'win32') return endTrees(leaders)
  const forceAt = performance.now() + grace
  const groups = new Set(leaders)
  const onScreen = sparesWindows ? await listProcessesOnScreen() : new Set<number>()
  const asked = new Set<number>()
  // A process that is asked to end may start others first, so the living ones are listed again after each signal. A process
  // that starts another one and ends while the list is made hides both, so the commands have ended only when two lists in a
  // row are empty.
  let sawNothing = false
  let forcedAt = Number.POSITIVE_INFINITY
  for (let pause = 10; ; pause = Math.min(pause * 2, 50)) {
    const living = await findLiving(groups, leaders, mark, onScreen)
    const time = performance.now()
    if ((sawNothing && !living.length) || time > forcedAt + FORCED_MS) return
    sawNothing = !living.length
    if (time >= forceAt) forcedAt = Math.min(forcedAt, time)
    for (const target of living) {
      if (time >= forcedAt) signal(target, 'SIGKILL')
      else if (!asked.has(target)) signal(target, 'SIGTERM')
      asked.add(target)
    }
    await sleep(time < forceAt ? Math.min(pause, forceAt - time) : pause)
  }
}

/** What Ctrl+C does in a terminal. Windows has no such signal for others' processes. */
export function interruptCommand(leader: number): boolean {
  return process.platform !== 'win32' && signal(-leader, 'SIGINT')
}

export function isAlive(leader: number): boolean {
  return signal(process.platform === 'win32' ? leader : -leader, 0)
}

/** Signals a process, or a group by its negative number. False when none could be reached. */
function signal(target: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(target, name)
  } catch {
    return false
  }
}

/**
 * Finds what still runs of the commands, as targets for signals: process groups, or single processes where somebody in the
 * group is spared. `known` groups belong to the commands, whoever is left there.
 */
async function findLiving(
  known: Set<number>,
  leaders: number[],
  mark: string,
  onScreen: Set<number>,
): Promise<number[]> {
  const processes = await listProcesses()
  if (!processes.length) return leaders.filter(isAlive).map((leader) => -leader)
  const members = new Set(leaders)
  let count = -1
  while (count < members.size) {
    count = members.size
    for (const { id, parent, group, session, environment } of processes) {
      const belongs =
        members.has(parent) ||
        known.has(group) ||
        leaders.includes(session) ||
        (mark && environment.includes(mark))
      // A signal to group 1 would go to every process, and one to group 0 to this application's own.
      if (!belongs || group <= 1) continue
      members.add(id)
      known.add(group)
    }
  }
  const living = processes.filter(({ group, hasEnded }) => known.has(group) && !hasEnded)
  const spared = onScreen.size ? findSpared(living, onScreen) : new Set()
  const mixed = new Set(living.filter(({ id }) => spared.has(id)).map(({ group }) => group))
  const ending = living.filter(({ id }) => !spared.has(id))
  return [...new Set(ending.map(({ id, group }) => (mixed.has(group) ? id : -group)))]
}

/**
 * Spares programs that show a window, with those that they have started, and with those of their group that wait for them:
 * some of these take the window along when they end. A program in a group of its own, such as the browser that a development
 * server has opened, does without its starter.
 */
function findSpared(living: SystemProcess[], onScreen: Set<number>): Set<number> {
  const byId = new Map(living.map((each) => [each.id, each]))
  const spared = new Set<number>()
  for (const each of living) {
    const line: SystemProcess[] = []
    for (let next: SystemProcess | undefined = each; next; next = byId.get(next.parent)) line.push(next)
    if (line.some(({ id }) => onScreen.has(id))) spared.add(each.id)
    if (!onScreen.has(each.id)) continue
    for (const { id, group } of line) if (group === each.group) spared.add(id)
  }
  return spared
}

/** The exit code of `taskkill` for a process that has ended by itself. */
const NOT_FOUND = 128

/** Fails with the reason when Windows refuses. */
async function endTrees(leaders: number[]): Promise<void> {
  const processes = leaders.map((leader) => `/pid ${leader}`).join(' ')
  try {
    await promisify(exec)(`chcp 65001 >nul & taskkill ${processes} /f /t`, { windowsHide: true })
  } catch (error) {
    const { stderr, code } = error as ExecException
    if (code === NOT_FOUND) return
    throw new Error(stderr?.trim() || `taskkill exited with code ${code}`)
  }
}
