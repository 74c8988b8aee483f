import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { chooseModel } from '../../models/choose-model.ts'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels, findActiveProvider, toOption } from './model-choices.tsx'

/** Names a model of one provider among those of all. Ids of providers hold no colon. */
const SEPARATOR = '::'

export function MainModelField() {
  const { t } = useTranslation('settings')
  const state = useProviderStore()
  const active = findActiveProvider(state)
  const groups = state.providers
    .filter((provider) => provider.enabled && enabledModels(provider).length > 0)
    .map((provider) => ({
      heading: provider.name,
      options: enabledModels(provider).map((model) => ({
        ...toOption(model, provider),
        value: provider.id + SEPARATOR + model.id,
      })),
    }))

  const choose = (value: string) => {
    const end = value.indexOf(SEPARATOR)
    chooseModel(value.slice(0, end), value.slice(end + SEPARATOR.length))
  }

  return (
    <Field label={t('model.mainModel')} description={t('model.mainModelDesc')}>
      {(control) =>
        groups.length > 0 ? (
          <Combobox
            {...control}
            value={active && state.activeModelId ? active.id + SEPARATOR + state.activeModelId : undefined}
            placeholder={t('model.selectModel')}
            searchLabel={t('provider.searchModels')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={choose}
            options={groups}
          />
        ) : (
          <p className="pt-1">{t('model.noModelsHint')}</p>
        )
      }
    </Field>
  )
}
