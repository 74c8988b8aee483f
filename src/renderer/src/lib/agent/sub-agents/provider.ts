import type { ProviderConfig } from '../../../base/api/provider.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { findModel } from '../../../stores/provider/choices.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { findFastModel } from '../fast-model.ts'
import { requireTurnModel } from '../turn-model.ts'

/**
 * Sub-agents work with the fast model of the provider that answers their session, whichever conversation is on screen.
 * Fails with the reason when it cannot be reached.
 */
export async function getProviderConfig(sessionId: string | undefined): Promise<ProviderConfig> {
  const session = findSession(useChatStore.getState(), sessionId ?? null)
  const { config: answering } = await requireTurnModel(session)
  const { maxTokens, temperature, fastModel } = useSettingsStore.getState()
  const connection = findFastModel(answering)
  if (!connection) return { ...answering, model: fastModel || answering.model }
  const limit = findModel(useProviderStore.getState(), connection)?.maxOutputTokens || maxTokens
  return { ...connection, maxTokens: Math.min(maxTokens, limit), temperature }
}
