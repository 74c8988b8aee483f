/**
 * Writes to the database and the settings files that nobody waits for. After one has failed, the later ones of
 * the same record no longer fit what is stored, and the failed one repeated would come too late. So the record
 * is then saved whole, as memory holds it, until that works. When the first such save fails too, the user is
 * told.
 */
import { create } from 'zustand'
import type { Failed } from '#shared/answers.ts'
import { sleep } from '../pause.ts'
import { ipcClient } from './ipc-client.ts'
import { asFailed } from './or-failed.ts'

type Request = () => Promise<unknown>

export interface UnsavedRecord extends Failed {
  kind: 'conversation' | 'plan' | 'task' | 'settings'
}

/** By record id: what is on the screen but not stored. An entry goes when its record is stored. */
export const useUnsavedStore = create<{ unsaved: Record<string, UnsavedRecord> }>()(() => ({ unsaved: {} }))

const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 30_000

/** Another window has taken over, and what it stores counts from now on. */
let isReplaced = false
ipcClient.onStatus((status) => {
  isReplaced = status === 'replaced'
})

export interface BackgroundWriter {
  /** Answers once the host has answered. A request that failed is then taken care of, and the user is told. */
  write(id: string, request: Request): Promise<void>
  /** A deletion that failed is repeated as it is, unless the record exists again. */
  remove(id: string, request: Request): void
  /** The records that the database could not take yet. */
  getBehind(): string[]
  /** Tries at once what waits for its next attempt: the page may be about to close. */
  flush(): void
}

interface Behind {
  removal: Request | undefined
  changed: boolean
}

/** `saveWhole` answers nothing for a record that memory no longer holds. */
export function createBackgroundWriter(
  kind: UnsavedRecord['kind'],
  saveWhole: (id: string) => Promise<unknown> | undefined,
): BackgroundWriter {
  const behind = new Map<string, Behind>()

  const save = async (id: string, { removal }: Behind) => saveWhole(id) ?? removal?.()

  const catchUp = async (id: string, entry: Behind) => {
    let pause = FIRST_PAUSE_MS
    while (entry.changed) {
      await sleep(pause)
      if (isReplaced) return
      entry.changed = false
      try {
        await save(id, entry)
        report(id, undefined)
        pause = FIRST_PAUSE_MS
      } catch (error) {
        entry.changed = true
        report(id, { kind, ...asFailed(error) })
        pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
      }
    }
    behind.delete(id)
  }

  const fallBehind = (id: string, removal?: Request) => {
    const entry = behind.get(id)
    if (entry) {
      entry.removal = removal ?? entry.removal
      entry.changed = true
    } else {
      const first = { removal, changed: true }
      behind.set(id, first)
      void catchUp(id, first)
    }
  }

  const send = async (id: string, request: Request, removal?: Request) => {
    try {
      if (behind.has(id)) fallBehind(id, removal)
      else await request()
    } catch {
      fallBehind(id, removal)
    }
  }

  return {
    write: (id, request) => send(id, request),
    remove: (id, request) => void send(id, request, request),
    getBehind: () => [...behind.keys()],
    flush() {
      for (const [id, entry] of behind) {
        save(id, entry).catch((error) => console.error(`[Storage] The ${kind} ${id} is not saved:`, error))
      }
    },
  }
}

/** Whether plans and tasks of a session can be stored at all, now or once the session itself is. */
export async function hasSession(sessionId: string): Promise<boolean> {
  if (sessionId in useUnsavedStore.getState().unsaved) return true
  return (await ipcClient.invoke('DbService.getSessionRow', sessionId)) !== null
}

function report(id: string, record: UnsavedRecord | undefined): void {
  useUnsavedStore.setState(({ unsaved }) => {
    if (!record && !(id in unsaved)) return { unsaved }
    const { [id]: _previous, ...others } = unsaved
    return { unsaved: record ? { ...others, [id]: record } : others }
  })
}
