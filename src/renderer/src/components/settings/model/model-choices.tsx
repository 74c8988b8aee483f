/*
 * Holds what the model pickers share: the enabled models of a provider, the active provider, and
 * the form in which a model appears as an option.
 */
import type { ModelRecord, ProviderRecord } from '../../../stores/provider/records.ts'
import type { ProviderStore } from '../../../stores/provider-store.ts'
import { ModelIcon } from '../../models/icons/ModelIcon.tsx'
import type { SelectOption } from '../../ui/Select.tsx'

/**
 * Gives an empty list without a provider, so callers can test the length directly. The list is a
 * new array on each call.
 */
export const enabledModels = (provider: ProviderRecord | undefined) =>
  provider?.models.filter(({ enabled }) => enabled) ?? []

export const findActiveProvider = (state: ProviderStore) => state.getActiveProvider() ?? undefined

/**
 * The value is the bare model id, which needn't be unique across providers. A list over several
 * providers must replace it, as `ModelField` does.
 */
export const toOption = (
  { id, name, icon }: ModelRecord,
  provider: ProviderRecord | undefined,
): SelectOption => ({
  value: id,
  label: name,
  description: id,
  icon: <ModelIcon modelId={id} icon={icon} providerBuiltinId={provider?.builtinId} />,
})
