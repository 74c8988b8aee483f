/*
 * Connects the shared model picker to the main model. The active provider and model id come from
 * the provider store, and a choice goes to `chooseModel`, which updates that store and the
 * conversation on the screen.
 */
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { chooseModel } from '../../models/choose-model.ts'
import { ModelField } from './ModelField.tsx'
import { findActiveProvider } from './model-choices.tsx'

export function MainModelField() {
  const { t } = useTranslation('settings', { keyPrefix: 'model' })
  const provider = useProviderStore(findActiveProvider)
  const modelId = useProviderStore((state) => state.activeModelId)
  return (
    <ModelField
      label={t('mainModel')}
      description={t('mainModelDesc')}
      placeholder={t('selectModel')}
      emptyText={t('noModelsHint')}
      providerId={provider?.id}
      modelId={modelId}
      onChoose={chooseModel}
    />
  )
}
