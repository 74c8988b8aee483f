import { useTranslation } from 'react-i18next'
import { findTranslationModel } from '../../../lib/translate/translation-model.ts'
import { canAnswer } from '../../../stores/provider/readiness.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { ModelField } from './ModelField.tsx'

/** Chooses the model that translates as long as none is chosen on the translation page itself. */
export function TranslationModelField() {
  const { t } = useTranslation('settings', { keyPrefix: 'model' })
  const { provider, modelId } = findTranslationModel(useProviderStore(), null) ?? {}
  const choose = (providerId: string, modelId: string) => {
    const { setActiveTranslationProvider, setActiveTranslationModel } = useProviderStore.getState()
    setActiveTranslationProvider(providerId)
    setActiveTranslationModel(modelId)
  }
  return (
    <ModelField
      label={t('translationModel')}
      description={t('translationModelDesc')}
      placeholder={t('selectTranslationModel')}
      emptyText={t('noModelsHint')}
      providerId={provider?.id}
      modelId={modelId}
      // The translation page passes over providers that can't answer.
      isOffered={(_model, provider) => canAnswer(provider)}
      onChoose={choose}
    />
  )
}
