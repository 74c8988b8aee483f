/** The provider store's state, and the changes that choose among its providers. Each changes a draft. */
import { canAnswer } from './readiness.ts'
import type { ProviderRecord } from './records.ts'
import { resolveProviderDefaultModelId, resolveProviderDefaultModelIdByCategory } from './request-config.ts'

export interface ProviderState {
  providers: ProviderRecord[]
  activeProviderId: string | null
  /** Need not belong to the active provider. */
  activeModelId: string
  /** What the user has chosen, while another provider takes its place. */
  replacedChoice?: { providerId: string; modelId: string }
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

/** One that is switched off is used for nothing. */
export function findUsable(state: ProviderState, id: string | null | undefined): ProviderRecord | undefined {
  return state.providers.find((provider) => provider.id === id && provider.enabled)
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

/** Without a model it is the provider's default one. */
export function chooseModel(state: ProviderState, providerId: string, modelId?: string): void {
  const provider = findProvider(state, providerId)
  if (!provider) return
  state.activeProviderId = providerId
  state.activeModelId = modelId ?? resolveProviderDefaultModelId(provider)
  delete state.replacedChoice
}

/** The next one that can answer takes the place of a provider that was chosen, for as long as it is off. */
export function switchProvider(state: ProviderState, id: string): void {
  const provider = findProvider(state, id)
  if (!provider) return
  provider.enabled = !provider.enabled
  const { replacedChoice } = state
  if (!provider.enabled) replaceProvider(state, id)
  else if (replacedChoice?.providerId === id) chooseModel(state, id, replacedChoice.modelId)
}

/** Where no other one can answer, it stays chosen. */
function replaceProvider(state: ProviderState, id: string): void {
  if (state.activeProviderId !== id) return
  const next = state.providers.find((provider) => provider.enabled && canAnswer(provider))
  if (!next) return
  const replacedChoice = state.replacedChoice ?? { providerId: id, modelId: state.activeModelId }
  chooseModel(state, next.id)
  state.replacedChoice = replacedChoice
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

export function dropProvider(state: ProviderState, id: string): void {
  state.providers = state.providers.filter((provider) => provider.id !== id)
  replaceProvider(state, id)
  // The model stays chosen: a provider that is added next may have it too.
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
