/*
 * Shows two linked pickers, one for the active provider and one for its model. Both write through
 * chooseModel, which takes provider and model together, and the provider store then feeds the new
 * choice back into the fields. Picking a provider therefore also picks a model for it.
 */
import { useTranslation } from 'react-i18next'
import { resolveProviderDefaultModelId } from '../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { chooseModel } from '../../models/choose-model.ts'
import { ProviderIcon } from '../../models/icons/ModelIcon.tsx'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels, findActiveProvider, toOption } from '../model/model-choices.tsx'

export function ActiveModelFields() {
  const { t } = useTranslation('settings')
  // Without a selector the component follows the whole store, so changes to providers, their
  // models or the active choice all reach the pickers.
  const state = useProviderStore()
  const active = findActiveProvider(state)
  const models = enabledModels(active)
  // Only enabled providers are offered, and chooseProvider looks the id up in this same list, so
  // an id outside it changes nothing.
  const enabled = state.providers.filter((provider) => provider.enabled)
  const chooseProvider = (id: string) => {
    const provider = enabled.find((candidate) => candidate.id === id)
    // The old model belongs to the provider being left, so the new provider's default model is
    // resolved and set in the same call.
    if (provider) chooseModel(id, resolveProviderDefaultModelId(provider))
  }
  return (
    <>
      <Field label={t('dialog.provider')}>
        {(control) => (
          <Combobox
            {...control}
            value={active?.id}
            placeholder={t('dialog.selectProvider')}
            searchLabel={t('provider.searchProviders')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={chooseProvider}
            options={enabled.map(({ id, name, builtinId }) => ({
              value: id,
              label: name,
              icon: <ProviderIcon builtinId={builtinId} size={14} />,
            }))}
          />
        )}
      </Field>
      <Field label={t('dialog.model')}>
        {(control) =>
          active && models.length > 0 ? (
            <Combobox
              {...control}
              value={state.activeModelId}
              placeholder={t('dialog.selectModel')}
              searchLabel={t('provider.searchModels')}
              emptyText={t('provider.noMatchResults')}
              onValueChange={(id) => chooseModel(active.id, id)}
              options={models.map((model) => toOption(model, active))}
            />
          ) : (
            <p>{t('dialog.noModels')}</p>
          )
        }
      </Field>
    </>
  )
}
