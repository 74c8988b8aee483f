/*
 * Shows a searchable list of models grouped by provider and reports a choice as a provider id and
 * a model id. The two are joined into one option value for the combobox and split again
 * afterwards, because the same model id may occur under several providers. The caller owns the
 * current choice.
 */
import { useTranslation } from 'react-i18next'
import { canAnswer } from '../../../stores/provider/readiness.ts'
import type { ModelRecord, ProviderRecord } from '../../../stores/provider/records.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels, toOption } from './model-choices.tsx'

interface ModelFieldProps {
  label: string
  description: string
  placeholder: string
  /** Shown when there is no model to choose. */
  emptyText: string
  /**
   * Nothing is shown as chosen unless both this and `modelId` are set.
   */
  providerId: string | null | undefined
  modelId: string | undefined
  /**
   * Narrows the list after disabled models have been dropped. Without it, every enabled model is
   * offered.
   */
  isOffered?(model: ModelRecord, provider: ProviderRecord): boolean
  onChoose(providerId: string, modelId: string): void
}

/** Stands between the provider's id, which never holds a colon, and the model's. */
const SEPARATOR = '::'

/** Chooses a model among those of all providers that can answer, as the menu of the conversations does. */
export function ModelField({
  label,
  description,
  placeholder,
  emptyText,
  providerId,
  modelId,
  isOffered = () => true,
  onChoose,
}: ModelFieldProps) {
  const { t } = useTranslation('settings')
  const providers = useProviderStore((state) => state.providers)
  // The provider in use stays listed even when it can't answer, so that the current choice can
  // still be found; a disabled provider is dropped regardless. Groups without options are removed,
  // so an empty `groups` means that there is nothing to choose.
  const groups = providers
    .filter((provider) => provider.enabled && (canAnswer(provider) || provider.id === providerId))
    .map((provider) => ({
      heading: shownProviderName(provider),
      options: enabledModels(provider)
        .filter((model) => isOffered(model, provider))
        .map((model) => ({ ...toOption(model, provider), value: provider.id + SEPARATOR + model.id })),
    }))
    .filter(({ options }) => options.length)

  const choose = (value: string) => {
    // The first separator is the one that was added, even if the model's id contains another:
    // 'p1::a::b' gives the provider 'p1' and the model 'a::b'.
    const end = value.indexOf(SEPARATOR)
    onChoose(value.slice(0, end), value.slice(end + SEPARATOR.length))
  }
  return (
    <Field label={label} description={description}>
      {(control) =>
        groups.length ? (
          <Combobox
            {...control}
            value={providerId && modelId ? providerId + SEPARATOR + modelId : undefined}
            placeholder={placeholder}
            searchLabel={t('provider.searchModels')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={choose}
            options={groups}
          />
        ) : (
          <p className="pt-1">{emptyText}</p>
        )
      }
    </Field>
  )
}
