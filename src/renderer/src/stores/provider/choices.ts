/** The provider store's state, and the changes that choose among its providers. Each changes a draft. */
import type { ProviderConfig } from '../../base/api/provider.ts'
import { canAnswer } from './readiness.ts'
import type { ModelRecord, ProviderRecord } from './records.ts'
import {
  resolveChosenModelId,
  resolveProviderDefaultModelId,
  resolveProviderSpeechModelId,
} from './request-config.ts'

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

/** What is known of the model that a request goes to. */
export function findModel(
  state: ProviderState,
  { providerId, model }: Pick<ProviderConfig, 'providerId' | 'model'>,
): ModelRecord | undefined {
  return findProvider(state, providerId ?? null)?.models.find(({ id }) => id === model)
}

/** Finds a provider unless it is switched off, since it is then used for nothing. */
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

/** Without `modelId`, or with a model that is off, the provider's default model is chosen. */
export function chooseModel(state: ProviderState, providerId: string, modelId?: string): void {
  const provider = findProvider(state, providerId)
  if (!provider) return
  state.activeProviderId = providerId
  state.activeModelId = resolveChosenModelId(provider, modelId)
  delete state.replacedChoice
}

/**
 * To be called after a provider or model was switched, removed or brought back. What the user has chosen answers again if it
 * can; for as long as it is off or gone, the next one that can answer takes its place.
 */
export function settleChoice(state: ProviderState): void {
  const { activeProviderId, activeModelId, replacedChoice } = state
  if (!activeProviderId) return
  const active = { providerId: activeProviderId, modelId: activeModelId }
  const mayComeBack = replacedChoice && findProvider(state, replacedChoice.providerId)
  const chosen = mayComeBack ? replacedChoice : active
  const next = state.providers.find((provider) => provider.enabled && canAnswer(provider))
  const { providerId, modelId } = [chosen, active].find((choice) => findUsable(state, choice.providerId)) ?? {
    providerId: next?.id,
    modelId: undefined,
  }
  // No other provider can take the place of the chosen one.
  if (!providerId) return
  chooseModel(state, providerId, modelId)
  const isBack = state.activeProviderId === chosen.providerId && state.activeModelId === chosen.modelId
  if (!isBack) state.replacedChoice = chosen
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
  state.activeSpeechModelId = resolveProviderSpeechModelId(provider)
}

export function dropProvider(state: ProviderState, id: string): void {
  state.providers = state.providers.filter((provider) => provider.id !== id)
  settleChoice(state)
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
