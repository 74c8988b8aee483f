import type { ProviderConfig } from '../../base/api/provider.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import { findFastModelId, resolveProviderFastModelId } from '../../stores/provider/request-config.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/**
 * The fast model of the provider that answers, whichever conversation is on screen: what one service was told must not go to
 * another. Undefined for a provider that is gone, and for a model that is asked by its address alone.
 */
export function findFastModel({ providerId, model }: ProviderConfig): ProviderConfig | undefined {
  const store = useProviderStore.getState()
  const provider = findUsable(store, providerId)
  if (!provider) return undefined
  const chosen = provider.id === store.activeProviderId && findFastModelId(provider, store.activeFastModelId)
  const id = chosen || resolveProviderFastModelId(provider) || model
  return store.getProviderConfigById(provider.id, id) ?? undefined
}
