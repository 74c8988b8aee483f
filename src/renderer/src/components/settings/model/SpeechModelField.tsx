/*
 * Connects the shared model picker to the speech model in the provider store. It offers models
 * whose purpose is 'speech' from providers of any type but 'anthropic', and stores the chosen
 * provider and model one after the other.
 */
import { useTranslation } from 'react-i18next'
import { purposeOf } from '../../../stores/provider/purpose.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { ModelField } from './ModelField.tsx'

/**
 * Serves both the empty text and the filter of the list, so that the two agree on which providers
 * count.
 */
const isCompatible = ({ type }: ProviderRecord) => type !== 'anthropic'

/** Chooses the model that understands the voice messages which people send to bots. */
export function SpeechModelField() {
  const { t } = useTranslation('settings', { keyPrefix: 'model' })
  // Only picks the empty text: without an enabled, compatible provider it speaks of providers,
  // otherwise of missing speech models.
  const isAnyCompatible = useProviderStore(({ providers }) =>
    providers.some((provider) => provider.enabled && isCompatible(provider)),
  )
  const providerId = useProviderStore((state) => state.activeSpeechProviderId)
  const modelId = useProviderStore((state) => state.activeSpeechModelId)
  const choose = (providerId: string, modelId: string) => {
    const { setActiveSpeechProvider, setActiveSpeechModel } = useProviderStore.getState()
    setActiveSpeechProvider(providerId)
    setActiveSpeechModel(modelId)
  }
  return (
    <ModelField
      label={t('speechModel')}
      description={t('speechModelDesc')}
      placeholder={t('selectSpeechModel')}
      emptyText={t(isAnyCompatible ? 'noSpeechModels' : 'speechModelNoProviders')}
      providerId={providerId}
      modelId={modelId}
      isOffered={(model, provider) => isCompatible(provider) && purposeOf(model) === 'speech'}
      onChoose={choose}
    />
  )
}
