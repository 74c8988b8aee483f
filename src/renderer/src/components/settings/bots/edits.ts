import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginPatch } from '#shared/services/bots.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { createDelayedEdits } from '../page/delayed-edits.ts'

/** Stores a change at once, and tells the user when that fails. */
export async function changePlugin(id: string, patch: PluginPatch): Promise<void> {
  try {
    await usePluginStore.getState().updatePlugin(id, patch)
  } catch (error) {
    toast.error(errorMessage(error))
  }
}

export const pluginEdits = createDelayedEdits(changePlugin)
