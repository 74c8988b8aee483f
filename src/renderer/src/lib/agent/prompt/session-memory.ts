/**
 * What the memory files tell a run, read afresh for each. It begins while the user still writes: at Enter the answer of
 * the disk would have to wait for the frame that the browser draws first.
 */

import { unlessAborted } from '#shared/unless-aborted.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import type { Session } from '../../../stores/chat/session.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { tellWaiting } from '../../../stores/waiting-store.ts'
import type { AgentRun } from '../run-steps.ts'
import { type GlobalMemory, loadGlobalMemorySnapshot, loadProjectMemory } from './memory-files.ts'

type MemoryOwner = Pick<Session, 'id' | 'workingFolder' | 'sshConnectionId'>
type SessionMemory = [agents: string | undefined, global: GlobalMemory]

interface Reading {
  owner: MemoryOwner
  memory: Promise<SessionMemory>
  /** Endless while it lasts. */
  endedAt: number
}

/** What has changed since then, the run does not know yet. */
const FRESH_MS = 2000

/** For the message that is being written. */
let ahead: Reading | undefined

/** The user writes, and may send it any moment. */
export function readMemoryAhead(sessionId: string): void {
  const session = findSession(useChatStore.getState(), sessionId)
  if (!session || session.mode === 'chat' || findAhead(session, FRESH_MS / 2)) return
  ahead = readMemory(session)
}

/** The run waits for it until it is stopped, and what it gets then tells nothing. */
export async function loadSessionMemory(run: AgentRun): Promise<SessionMemory> {
  const { session, signal } = run
  const { memory } = findAhead(session, FRESH_MS) ?? readMemory(session)
  ahead = undefined
  const { workingFolder = '~/.Zenthari' } = session
  const folder = workingFolder.split(/[\\/]/).findLast(Boolean) ?? workingFolder
  const endWaiting = tellWaiting(run, { text: 'notes', values: { folder } })
  const read = await unlessAborted(memory, signal)
  endWaiting()
  return read ?? [undefined, {}]
}

function readMemory(owner: MemoryOwner): Reading {
  const files = [loadProjectMemory(ipcClient, owner), loadGlobalMemorySnapshot(ipcClient)] as const
  const reading = { owner, memory: Promise.all(files), endedAt: Number.POSITIVE_INFINITY }
  void reading.memory.finally(() => (reading.endedAt = performance.now()))
  return reading
}

function findAhead({ id, workingFolder, sshConnectionId }: MemoryOwner, age: number): Reading | undefined {
  if (!ahead || performance.now() - ahead.endedAt > age) return undefined
  const { owner } = ahead
  const isSame =
    owner.id === id && owner.workingFolder === workingFolder && owner.sshConnectionId === sshConnectionId
  return isSame ? ahead : undefined
}
