import { useTranslation } from 'react-i18next'
import { purposeOf } from '../../../stores/provider/purpose.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels, toOption } from './model-choices.tsx'

/** Ids of providers hold no colon. */
const SEPARATOR = '::'

/** Understands the voice messages that people send to bots. */
export function SpeechModelField() {
  const { t } = useTranslation('settings')
  const providers = useProviderStore((state) => state.providers)
  const providerId = useProviderStore((state) => state.activeSpeechProviderId)
  const modelId = useProviderStore((state) => state.activeSpeechModelId)
  const compatible = providers.filter(({ enabled, type }) => enabled && type !== 'anthropic')
  const groups = compatible
    .map((provider) => ({
      heading: provider.name,
      options: enabledModels(provider)
        .filter((model) => purposeOf(model) === 'speech')
        .map((model) => ({ ...toOption(model, provider), value: provider.id + SEPARATOR + model.id })),
    }))
    .filter(({ options }) => options.length)

  const choose = (value: string) => {
    const end = value.indexOf(SEPARATOR)
    const { setActiveSpeechProvider, setActiveSpeechModel } = useProviderStore.getState()
    setActiveSpeechProvider(value.slice(0, end))
    setActiveSpeechModel(value.slice(end + SEPARATOR.length))
  }
  return (
    <Field label={t('model.speechModel')} description={t('model.speechModelDesc')}>
      {(control) =>
        groups.length ? (
          <Combobox
            {...control}
            value={providerId && modelId ? providerId + SEPARATOR + modelId : undefined}
            placeholder={t('model.selectSpeechModel')}
            searchLabel={t('provider.searchModels')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={choose}
            options={groups}
          />
        ) : (
          <p className="pt-1">
            {t(compatible.length ? 'model.noSpeechModels' : 'model.speechModelNoProviders')}
          </p>
        )
      }
    </Field>
  )
}
