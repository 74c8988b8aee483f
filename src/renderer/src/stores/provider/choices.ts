/** The provider store's state, and the changes that choose among its providers. Each changes a draft. */
import type { ProviderRecord } from './records.ts'
import { resolveProviderDefaultModelId, resolveProviderDefaultModelIdByCategory } from './request-config.ts'

export interface ProviderState {
  providers: ProviderRecord[]
  activeProviderId: string | null
  /** Need not belong to the active provider. */
  activeModelId: string
  /** For quick side requests such as titles; always sent to the active provider. */
  activeFastModelId: string
  activeTranslationProviderId: string | null
  activeTranslationModelId: string
  activeSpeechProviderId: string | null
  activeSpeechModelId: string
  _migrated: boolean
}

export function findProvider(state: ProviderState, id: string | null): ProviderRecord | undefined {
  return state.providers.find((provider) => provider.id === id)
}

/** Whether the provider's model is chosen for anything. */
export function isChosen(state: ProviderState, providerId: string, modelId: string): boolean {
  const choices = [
    [state.activeProviderId, state.activeModelId],
    [state.activeProviderId, state.activeFastModelId],
    [state.activeTranslationProviderId, state.activeTranslationModelId],
    [state.activeSpeechProviderId, state.activeSpeechModelId],
  ]
  return choices.some(([provider, model]) => provider === providerId && model === modelId)
}

export function chooseProvider(state: ProviderState, id: string): void {
  const provider = findProvider(state, id)
  if (!provider) return
  state.activeProviderId = id
  state.activeModelId = resolveProviderDefaultModelId(provider)
}

export function chooseTranslationProvider(state: ProviderState, id: string): void {
  const provider = findProvider(state, id)
  if (!provider) return
  state.activeTranslationProviderId = id
  state.activeTranslationModelId = resolveProviderDefaultModelId(provider)
}

export function chooseSpeechProvider(state: ProviderState, id: string): void {
  const provider = findProvider(state, id)
  if (!provider) return
  state.activeSpeechProviderId = id
  state.activeSpeechModelId = resolveProviderDefaultModelIdByCategory(provider, 'speech')
}

/** The chat model stays chosen: the next provider may have it too. */
export function dropProvider(state: ProviderState, id: string): void {
  state.providers = state.providers.filter((provider) => provider.id !== id)
  if (state.activeProviderId === id) state.activeProviderId = null
  if (state.activeTranslationProviderId === id) {
    state.activeTranslationProviderId = null
    state.activeTranslationModelId = ''
  }
  if (state.activeSpeechProviderId === id) {
    state.activeSpeechProviderId = null
    state.activeSpeechModelId = ''
  }
}
