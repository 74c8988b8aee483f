import { findUsable, type ProviderState } from '../../stores/provider/choices.ts'
import { canAnswer } from '../../stores/provider/readiness.ts'
import type { ModelRecord, ProviderRecord } from '../../stores/provider/records.ts'
import { resolveChosenModelId } from '../../stores/provider/request-config.ts'
import type { TranslateState } from '../../stores/translate-store.ts'

/**
 * The model that translates: the one chosen on the page, else that of the settings, else the one that answers in
 * conversations. What is switched off or gone is passed over.
 */
export function findTranslationModel(
  state: ProviderState,
  override: TranslateState['overrideModel'],
): { provider: ProviderRecord; modelId: string; model: ModelRecord | undefined } | undefined {
  const chosen = findUsable(state, override?.providerId)
  const byDefault = findUsable(state, state.activeTranslationProviderId)
  const active = findUsable(state, state.activeProviderId)
  const choices = [
    chosen && { provider: chosen, wish: override?.modelId },
    byDefault && canAnswer(byDefault) && { provider: byDefault, wish: state.activeTranslationModelId },
    active && { provider: active, wish: state.activeModelId },
    byDefault && { provider: byDefault, wish: state.activeTranslationModelId },
  ]
  const choice = choices.find((choice) => choice)
  if (!choice) return undefined
  const { provider, wish } = choice
  const modelId = resolveChosenModelId(provider, wish)
  return { provider, modelId, model: provider.models.find(({ id }) => id === modelId) }
}
