import { useTranslation } from 'react-i18next'
import { findFastModelId } from '../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels, findActiveProvider, toOption } from './model-choices.tsx'

interface FastModelFieldProps {
  label: string
  description: string
  placeholder: string
  emptyText: string
}

/** Chooses the model for titles and other side requests, which always go to the active provider. */
export function FastModelField({ label, description, placeholder, emptyText }: FastModelFieldProps) {
  const { t } = useTranslation('settings')
  const provider = useProviderStore(findActiveProvider)
  const modelId = useProviderStore((state) => state.activeFastModelId)
  const models = enabledModels(provider)
  return (
    <Field label={label} description={description}>
      {(control) =>
        models.length > 0 ? (
          <Combobox
            {...control}
            // The chosen model may belong to an earlier provider; then this is the one that is used instead.
            value={(provider && findFastModelId(provider, modelId)) || models[0]?.id}
            placeholder={placeholder}
            searchLabel={t('provider.searchModels')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={useProviderStore.getState().setActiveFastModel}
            options={models.map((model) => toOption(model, provider))}
          />
        ) : (
          <p className="pt-1">{emptyText}</p>
        )
      }
    </Field>
  )
}
