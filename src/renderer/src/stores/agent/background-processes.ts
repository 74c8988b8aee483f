/** The page's picture of the host's background processes, drawn from its list and its output events. */
import type { Payload } from '#shared/channel/names.ts'
import type { ManagedProcess, ProcessMetadata } from '#shared/services/processes.ts'
import { keepLatest } from './latest-output.ts'

export interface BackgroundProcess extends ProcessMetadata {
  /** The host's id. */
  id: string
  /** Empty when the process was first heard of through its output. */
  command: string
  cwd?: string
  /** The file with all that it has printed. */
  log?: string
  /** "stopped" when somebody ended the process, which then has no exit code. */
  status: 'running' | 'exited' | 'stopped'
  /** Ended by the user, and not by the agent that started it. */
  isStoppedByUser?: boolean
  output: string
  /** The first local port found in the output. */
  port?: number
  exitCode?: number
  createdAt: number
  updatedAt: number
}

export type BackgroundProcesses = Record<string, BackgroundProcess>

/** The commands that agents have left running for this session, or for all sessions when none is given; the newest first. */
export const findRunningCommands = (
  processes: BackgroundProcesses,
  sessionId: string | null,
): BackgroundProcess[] =>
  Object.values(processes)
    .filter(({ source, status }) => source === 'bash-tool' && status === 'running')
    .filter((command) => !sessionId || command.sessionId === sessionId)
    .sort((one, other) => other.createdAt - one.createdAt)

/**
 * The processes of each list by their tool calls, sorted out once: the list changes many times a second, and hundreds of
 * calls of a long conversation look themselves up in it.
 */
const byCall = new WeakMap<BackgroundProcesses, Map<string | undefined, BackgroundProcess>>()

/**
 * The process that a tool call has started. The process id in the call's result would not do, since each start of the
 * application counts these anew.
 */
export function findProcessOfCall(
  processes: BackgroundProcesses,
  toolUseId: string,
): BackgroundProcess | undefined {
  let found = byCall.get(processes)
  if (!found) {
    found = new Map(Object.values(processes).map((process) => [process.toolUseId, process]))
    byCall.set(processes, found)
  }
  return found.get(toolUseId)
}

const PROCESS_LIMIT = 120
const OUTPUT_LIMIT = 20000

/** Stores the process as the latest change; what changed longest ago goes when there are too many. */
export function putProcess(
  processes: BackgroundProcesses,
  process: BackgroundProcess,
  now: number,
): BackgroundProcesses {
  const all = { ...processes, [process.id]: { ...process, updatedAt: now } }
  const excess = Object.keys(all).length - PROCESS_LIMIT
  if (excess <= 0) return all
  const oldest = Object.values(all).sort((one, other) => one.updatedAt - other.updatedAt)
  for (const { id } of oldest.slice(0, excess)) delete all[id]
  return all
}

export function appendOutput(process: BackgroundProcess, text: string): BackgroundProcess {
  return { ...process, output: keepLatest(process.output + text, OUTPUT_LIMIT) }
}

/** Lays an entry of the host's list over what is already known of the process. */
export function fromListed(
  known: BackgroundProcess | undefined,
  { id, running, metadata, ...listed }: ManagedProcess,
  now: number,
): BackgroundProcess {
  return {
    ...(known ?? emptyProcess(id, now)),
    ...definedOf(listed),
    ...definedOf(metadata),
    status: running ? 'running' : 'exited',
  }
}

export function fromOutputEvent(
  known: BackgroundProcess | undefined,
  event: Payload<'ProcessManager.processOutput'>,
  now: number,
): BackgroundProcess {
  const { id, data, port, metadata, exited, exitCode } = event
  const process = appendOutput(known ?? emptyProcess(id, now), data)
  const next = { ...process, ...definedOf({ port }), ...definedOf(metadata) }
  return exited ? { ...next, status: exitCode === undefined ? 'stopped' : 'exited', exitCode } : next
}

export function emptyProcess(id: string, now: number): BackgroundProcess {
  return { id, command: '', status: 'running', output: '', createdAt: now, updatedAt: now }
}

function definedOf<Fields extends object>(fields: Fields | undefined): Partial<Fields> {
  return Object.fromEntries(
    Object.entries(fields ?? {}).filter(([, value]) => value !== undefined),
  ) as Partial<Fields>
}
