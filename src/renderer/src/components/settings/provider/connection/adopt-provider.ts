/** A new user has set up a provider and expects it to answer, without choosing it a second time elsewhere. */
import { texts } from '../../../../locales/texts.ts'
import { findProvider, findUsable } from '../../../../stores/provider/choices.ts'
import { canAnswer } from '../../../../stores/provider/readiness.ts'
import {
  resolveProviderDefaultModelId,
  resolveProviderFastModelId,
} from '../../../../stores/provider/request-config.ts'
import { shownProviderName } from '../../../../stores/provider/shown-name.ts'
import { recallProviderSecrets, useProviderStore } from '../../../../stores/provider-store.ts'
import { chooseModel } from '../../../models/choose-model.ts'

/**
 * Chooses a provider that has just proved to work, also for translations, unless the one chosen before can answer. Returns
 * what the user should know: which model answers now, or what it takes before this provider's models can be chosen.
 */
export async function adoptProvider(providerId: string, testedModelId?: string): Promise<string | undefined> {
  // Until the protected storage has been read, the chosen provider may look as if it had no key.
  await recallProviderSecrets()
  const store = useProviderStore.getState()
  const provider = findProvider(store, providerId)
  const chosen = store.getActiveProvider()
  if (!provider) return undefined
  if (chosen && canAnswer(chosen)) {
    // A provider that is switched off stays off: which ones are in use beside the chosen one is for the user to decide.
    if (provider.enabled) return undefined
    return texts.t('connection.stillOff', { ns: 'settings', service: shownProviderName(provider) })
  }

  const tested = provider.models.find(({ id }) => id === testedModelId)
  const modelId = tested?.id ?? resolveProviderDefaultModelId(provider)
  if (!modelId) return undefined
  if (!provider.enabled) store.toggleProviderEnabled(providerId)
  chooseModel(providerId, modelId)
  store.setActiveFastModel(resolveProviderFastModelId(provider))
  const translator = findUsable(store, store.activeTranslationProviderId)
  if (!translator || !canAnswer(translator)) {
    store.setActiveTranslationProvider(providerId)
    store.setActiveTranslationModel(modelId)
  }
  const model = provider.models.find(({ id }) => id === modelId)?.name
  return model && texts.t('connection.nowUsed', { ns: 'settings', model })
}
