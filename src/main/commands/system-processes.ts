/** All processes of the system, with what tells to which command they belong. */
import { execFile } from 'node:child_process'
import { closeSync, openSync, readdirSync, readSync } from 'node:fs'
import { promisify } from 'node:util'

export interface SystemProcess {
  id: number
  parent: number
  group: number
  session: number
  /** A process that has ended still takes signals until its parent has noticed, and some parents are slow. */
  hasEnded: boolean
  /**
   * Empty on a Mac: there `open` hands the environment on to the programs in which the user works, so it does not tell to
   * which command a process belongs.
   */
  environment: string
}

/** Empty where the system does not tell. */
export async function listProcesses(): Promise<SystemProcess[]> {
  try {
    return process.platform === 'linux' ? readProc() : await askPs()
  } catch (error) {
    console.error('[Shell] The processes of this system cannot be listed:', error)
    return []
  }
}

/**
 * A line of `ss` about a connection between programs: the path of its one end, where that has any, the numbers of both ends,
 * and who has it open.
 */
const CONNECTION = /^(?:\S+ +){4}(\S+) +(\d+) +\S+ +(\d+)(.*)$/gm

/** The processes that show something on the user's screen. None where the system does not tell. */
export async function listProcessesOnScreen(): Promise<Set<number>> {
  // The user sees the screen of this application. Commands may start others, which nobody sees, as tests do.
  const { DISPLAY = '', WAYLAND_DISPLAY = '' } = process.env
  const screens = [DISPLAY.replace(/^.*:(\d+).*$/, '/.X11-unix/X$1'), WAYLAND_DISPLAY].filter(Boolean)
  if (process.platform !== 'linux' || !screens.length) return new Set()
  try {
    const { stdout } = await promisify(execFile)('ss', ['-xpH'], { maxBuffer: 256 * 1024 * 1024 })
    const connections = [...stdout.matchAll(CONNECTION)]
    const toScreens = new Set(
      connections.flatMap(([, place = '', , other]) =>
        screens.some((screen) => place.endsWith(screen)) ? [other] : [],
      ),
    )
    const owners = connections.flatMap(([, , own, , owner = '']) => (toScreens.has(own) ? [owner] : []))
    return new Set([...owners.join().matchAll(/,pid=(\d+)/g)].map(([, id]) => Number(id)))
  } catch (error) {
    console.error('[Shell] What is on the screen of this system cannot be told:', error)
    return new Set()
  }
}

/** Synchronous, since the answers come from memory: by way of the threads for files it takes five times as long. */
function readProc(): SystemProcess[] {
  return readdirSync('/proc').flatMap((name) => {
    const stat = /^\d/.test(name) && readEntry(`/proc/${name}/stat`)
    if (!stat) return []
    // The name of a program stands in brackets and may hold any character.
    const [state, parent, group, session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    return {
      id: Number(name),
      parent: Number(parent),
      group: Number(group),
      session: Number(session),
      hasEnded: state === 'Z' || state === 'X',
      environment: readEntry(`/proc/${name}/environ`),
    }
  })
}

/**
 * Used for all files: those of `/proc` tell no size, and reading a file of unknown size takes as much new memory for each of
 * a thousand.
 */
const piece = Buffer.allocUnsafeSlow(64 * 1024)

/** Empty for what belongs to another user, or has just ended. */
function readEntry(path: string): string {
  let file: number | undefined
  try {
    file = openSync(path, 'r')
    let text = ''
    let length: number
    do {
      length = readSync(file, piece)
      text += piece.toString('latin1', 0, length)
    } while (length)
    return text
  } catch {
    return ''
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

async function askPs(): Promise<SystemProcess[]> {
  const columns = ['pid=', 'ppid=', 'pgid=', 'sess=', 'stat='].flatMap((column) => ['-o', column])
  const { stdout } = await promisify(execFile)('ps', ['-A', ...columns])
  return stdout
    .trim()
    .split('\n')
    .map((row) => {
      const [id, parent, group, session, state = ''] = row.trim().split(/\s+/)
      return {
        id: Number(id),
        parent: Number(parent),
        group: Number(group),
        session: Number(session),
        hasEnded: state.startsWith('Z'),
        environment: '',
      }
    })
}
