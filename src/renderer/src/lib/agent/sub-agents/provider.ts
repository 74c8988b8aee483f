import type { ProviderConfig } from '../../../base/api/provider.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { findFastModelId, resolveProviderFastModelId } from '../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { prepareTurnModel } from '../turn-model.ts'

/**
 * Sub-agents work with the fast model of the provider that answers their session, whichever conversation is on screen.
 * Answers nothing when it cannot be reached; the user has been told why.
 */
export async function getProviderConfig(sessionId: string | undefined): Promise<ProviderConfig | undefined> {
  const session = findSession(useChatStore.getState(), sessionId ?? null)
  const answering = (await prepareTurnModel(session))?.config
  if (!answering) return undefined
  const { maxTokens, temperature, fastModel } = useSettingsStore.getState()
  const store = useProviderStore.getState()
  const provider = store.providers.find(({ id }) => id === answering.providerId)
  if (!provider) return { ...answering, model: fastModel || answering.model }

  const chosen = provider.id === store.activeProviderId && findFastModelId(provider, store.activeFastModelId)
  const id = chosen || resolveProviderFastModelId(provider) || answering.model
  const limit = provider.models.find((model) => model.id === id)?.maxOutputTokens || maxTokens
  const connection = store.getProviderConfigById(provider.id, id)
  return connection ? { ...connection, maxTokens: Math.min(maxTokens, limit), temperature } : undefined
}
