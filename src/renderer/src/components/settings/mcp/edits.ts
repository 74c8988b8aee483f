/**
 * What was typed about a server is stored once the typing rests, since each time the host writes its list and asks the
 * protected storage. It is stored whatever is shown by then.
 */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { McpServerPatch } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'

interface Edits {
  patch: McpServerPatch
  timer: ReturnType<typeof setTimeout>
}

const REST_MS = 500

const waiting = new Map<string, Edits>()
let lastSave = Promise.resolve()

export function editServer(id: string, patch: McpServerPatch): void {
  const before = waiting.get(id)
  clearTimeout(before?.timer)
  const timer = setTimeout(() => void saveEdits(id), REST_MS)
  waiting.set(id, { patch: { ...before?.patch, ...patch }, timer })
}

export const getUnsavedEdits = (id: string): McpServerPatch | undefined => waiting.get(id)?.patch

/** Answers when nothing of the server waits any more: before it is connected, say. */
export function saveEdits(id: string): Promise<void> {
  const edits = waiting.get(id)
  if (!edits) return lastSave
  clearTimeout(edits.timer)
  waiting.delete(id)
  // A later text must not overtake an earlier one.
  lastSave = lastSave.then(() => changeServer(id, edits.patch))
  return lastSave
}

export function forgetEdits(id: string): void {
  clearTimeout(waiting.get(id)?.timer)
  waiting.delete(id)
}

/** At once. The user is told when it cannot be stored. */
export async function changeServer(id: string, patch: McpServerPatch): Promise<void> {
  try {
    await useMcpStore.getState().updateServer(id, patch)
  } catch (error) {
    toast.error(errorMessage(error))
  }
}

globalThis.addEventListener?.('pagehide', () => {
  for (const id of waiting.keys()) void saveEdits(id)
})
