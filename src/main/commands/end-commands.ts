/**
 * A command is more than its shell: whatever descends from it has to end with it. Each command leads a
 * session of its own, and programs such as `timeout` open further process groups inside it.
 */
import { type ExecException, exec, execFile } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Asks the commands to end, forces them after `grace`, and answers when nothing of them is left. */
export async function endCommands(leaders: number[], grace: number): Promise<void> {
  if (process.platform === 'win32') return endTrees(leaders)
  const groups = await findGroups(leaders)
  for (const group of groups) signal(group, 'SIGTERM')
  await haveEnded(groups, grace)
  for (const group of groups) signal(group, 'SIGKILL')
  await haveEnded(groups, 1000)
}

export function isAlive(leader: number): boolean {
  return signal(leader, 0)
}

/** False when the group has no process that could be reached. */
function signal(group: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(process.platform === 'win32' ? group : -group, name)
  } catch {
    return false
  }
}

async function haveEnded(groups: number[], limit: number): Promise<void> {
  const deadline = performance.now() + limit
  while ((await hasLiving(groups)) && performance.now() < deadline) await sleep(10)
}

/** A process that has ended still takes signals until its parent has noticed, and some parents are slow. */
async function hasLiving(groups: number[]): Promise<boolean> {
  const reached = groups.filter(isAlive)
  if (!reached.length) return false
  const processes = await listProcesses()
  return !processes.length || processes.some(({ group, state }) => reached.includes(group) && state !== 'Z')
}

async function findGroups(leaders: number[]): Promise<number[]> {
  const processes = await listProcesses()
  const members = new Set(leaders)
  const groups = new Set(leaders)
  let known = 0
  while (known < members.size) {
    known = members.size
    for (const { id, parent, group, session } of processes) {
      if (!members.has(parent) && !leaders.includes(session)) continue
      members.add(id)
      groups.add(group)
    }
  }
  return [...groups]
}

async function listProcesses() {
  const columns = ['pid=', 'ppid=', 'pgid=', 'sess=', 'stat='].flatMap((column) => ['-o', column])
  // A small system may lack `ps`; the commands' own groups are known without it.
  const listing = await promisify(execFile)('ps', ['-A', ...columns]).catch(() => null)
  const rows = listing?.stdout.trim().split('\n') ?? []
  return rows.map((row) => {
    const [id, parent, group, session, state] = row.trim().split(/\s+/)
    return {
      id: Number(id),
      parent: Number(parent),
      group: Number(group),
      session: Number(session),
      state: state?.[0],
    }
  })
}

/** Fails with the reason when Windows refuses. */
async function endTrees(leaders: number[]): Promise<void> {
  const processes = leaders.map((leader) => `/pid ${leader}`).join(' ')
  try {
    await promisify(exec)(`chcp 65001 >nul & taskkill ${processes} /f /t`, { windowsHide: true })
  } catch (error) {
    const { stderr, code } = error as ExecException
    throw new Error(stderr?.trim() || `taskkill exited with code ${code}`)
  }
}
