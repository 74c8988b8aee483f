/**
 * What a run is told of the place where it works: which machine it is, and what the memory files say, read afresh for each
 * run. Reading begins while the user still writes: at Enter the answer of the disk would have to wait for the frame that the
 * browser draws first, and a server may have to be connected.
 */

import { unlessAborted } from '#shared/unless-aborted.ts'
import type { Session } from '../../../stores/chat/session.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { tellWaiting, type Wait } from '../../../stores/waiting-store.ts'
import type { AgentRun } from '../run-steps.ts'
import { type AgentSystem, findSystem } from './agent-system.ts'
import { type GlobalMemory, loadGlobalMemorySnapshot, loadProjectMemory } from './memory-files.ts'

type PlaceOwner = Pick<Session, 'id' | 'workingFolder' | 'sshConnectionId'>

interface WorkingPlace {
  system?: AgentSystem | undefined
  agentsMemory?: string | undefined
  globalMemory: GlobalMemory
}

interface Reading {
  owner: PlaceOwner
  place: Promise<WorkingPlace>
  /** Infinity while the reading is under way. */
  endedAt: number
}

/** A place that was read within this time is not read again for the run, which misses what has changed meanwhile. */
const FRESH_MS = 2000

/** The place as it was read for the message that is being written. */
let ahead: Reading | undefined

/** Called while the user writes, who may send the message any moment. */
export function readPlaceAhead(sessionId: string): void {
  const session = findSession(useChatStore.getState(), sessionId)
  if (!session || session.mode === 'chat' || findAhead(session, FRESH_MS / 2)) return
  ahead = readPlace(session)
}

/** Waits until the place is read. A run that is stopped before gets an empty one. */
export async function loadPlace(run: AgentRun): Promise<WorkingPlace> {
  const { session, signal } = run
  const { place } = findAhead(session, FRESH_MS) ?? readPlace(session)
  ahead = undefined
  const endWaiting = tellWaiting(run, nameWait(session))
  const read = await unlessAborted(place, signal)
  endWaiting()
  return read ?? { globalMemory: {} }
}

/** What the user is told he waits for: on a server it is the connection that takes long, on this machine the folder. */
function nameWait({
  workingFolder = '~/.Zenthari',
  sshConnectionId,
}: PlaceOwner): Pick<Wait, 'text' | 'values'> {
  const folder = workingFolder.split(/[\\/]/).findLast(Boolean) ?? workingFolder
  if (!sshConnectionId) return { text: 'notes', values: { folder } }
  const machine = useSshStore.getState().connections.find(({ id }) => id === sshConnectionId)?.name
  return { text: 'server', values: { machine: machine ?? folder } }
}

function readPlace(owner: PlaceOwner): Reading {
  const read = async (): Promise<WorkingPlace> => {
    // All three are read at once, so that a server that cannot be reached is waited for only once.
    const [system, agentsMemory, globalMemory] = await Promise.all([
      findSystem(owner),
      loadProjectMemory(owner),
      loadGlobalMemorySnapshot(),
    ])
    return { system, agentsMemory, globalMemory }
  }
  const reading = { owner, place: read(), endedAt: Number.POSITIVE_INFINITY }
  void reading.place.finally(() => (reading.endedAt = performance.now()))
  return reading
}

function findAhead({ id, workingFolder, sshConnectionId }: PlaceOwner, age: number): Reading | undefined {
  if (!ahead || performance.now() - ahead.endedAt > age) return undefined
  const { owner } = ahead
  const isSame =
    owner.id === id && owner.workingFolder === workingFolder && owner.sshConnectionId === sshConnectionId
  return isSame ? ahead : undefined
}
