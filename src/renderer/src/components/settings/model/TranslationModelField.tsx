import { useTranslation } from 'react-i18next'
import { findTranslationModel } from '../../../lib/translate/translation-model.ts'
import { canAnswer } from '../../../stores/provider/readiness.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { ModelField } from './ModelField.tsx'

/** What translates as long as the translation page has no other choice of its own. */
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
      // The page passes over the others.
      isOffered={(_model, provider) => canAnswer(provider)}
      onChoose={choose}
    />
  )
}
