import type { ProviderConfig } from '../../../base/api/provider.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { findFastModelId, resolveProviderFastModelId } from '../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { requireTurnModel } from '../turn-model.ts'

/**
 * Sub-agents work with the fast model of the provider that answers their session, whichever conversation is on screen.
 * Fails with the reason when it cannot be reached.
 */
export async function getProviderConfig(sessionId: string | undefined): Promise<ProviderConfig> {
  const session = findSession(useChatStore.getState(), sessionId ?? null)
  const { config: answering } = await requireTurnModel(session)
  const { maxTokens, temperature, fastModel } = useSettingsStore.getState()
  const store = useProviderStore.getState()
  const provider = store.providers.find(({ id }) => id === answering.providerId)
  if (!provider) return { ...answering, model: fastModel || answering.model }

  const chosen = provider.id === store.activeProviderId && findFastModelId(provider, store.activeFastModelId)
  const id = chosen || resolveProviderFastModelId(provider) || answering.model
  const limit = provider.models.find((model) => model.id === id)?.maxOutputTokens || maxTokens
  const connection = store.getProviderConfigById(provider.id, id)
  return { ...(connection ?? answering), maxTokens: Math.min(maxTokens, limit), temperature }
}
