/**
 * What the memory files tell a run, read afresh for each. It begins while the user still writes: at Enter the answer of
 * the disk would have to wait for the frame that the browser draws first.
 */

import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import type { Session } from '../../../stores/chat/session.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { type GlobalMemory, loadGlobalMemorySnapshot, loadProjectMemory } from './memory-files.ts'

type MemoryOwner = Pick<Session, 'id' | 'workingFolder' | 'sshConnectionId'>
type SessionMemory = Promise<[agents: string | undefined, global: GlobalMemory]>

/** What has changed since then, the run does not know yet. */
const FRESH_MS = 2000

let ahead: { owner: MemoryOwner; at: number; memory: SessionMemory } | undefined

/** The user writes, and may send it any moment. */
export function readMemoryAhead(sessionId: string): void {
  const session = findSession(useChatStore.getState(), sessionId)
  if (!session || session.mode === 'chat' || findAhead(session, FRESH_MS / 2)) return
  ahead = { owner: session, at: performance.now(), memory: readMemory(session) }
}

export function loadSessionMemory(session: MemoryOwner): SessionMemory {
  const memory = findAhead(session, FRESH_MS) ?? readMemory(session)
  ahead = undefined
  return memory
}

const readMemory = (session: MemoryOwner): SessionMemory =>
  Promise.all([loadProjectMemory(ipcClient, session), loadGlobalMemorySnapshot(ipcClient)])

function findAhead({ id, workingFolder, sshConnectionId }: MemoryOwner, age: number) {
  if (!ahead || performance.now() - ahead.at > age) return undefined
  const { owner, memory } = ahead
  const isSame =
    owner.id === id && owner.workingFolder === workingFolder && owner.sshConnectionId === sshConnectionId
  return isSame ? memory : undefined
}
