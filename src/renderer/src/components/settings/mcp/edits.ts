import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { McpServerPatch } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { createDelayedEdits } from '../page/delayed-edits.ts'

/** Stores a change at once, and tells the user when that fails. */
export async function changeServer(id: string, patch: McpServerPatch): Promise<void> {
  try {
    await useMcpStore.getState().updateServer(id, patch)
  } catch (error) {
    toast.error(errorMessage(error))
  }
}

export const serverEdits = createDelayedEdits(changeServer)
