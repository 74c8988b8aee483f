import type { UnifiedMessage } from '../../../base/api/messages.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { shortModelName } from '../../models/short-name.ts'

export interface AnswerModel {
  id: string
  name: string
  record: ModelRecord | undefined
  providerBuiltinId: string | undefined
}

/** The model that wrote the answer. Early versions did not record it: their answers show the model that is chosen now. */
export function useAnswerModel({
  providerId,
  modelId,
}: Pick<UnifiedMessage, 'providerId' | 'modelId'>): AnswerModel {
  const id = useProviderStore((state) => modelId ?? state.activeModelId)
  const provider = useProviderStore(({ providers, activeProviderId }) =>
    providers.find((candidate) => candidate.id === (modelId ? providerId : activeProviderId)),
  )
  const record = provider?.models.find((model) => model.id === id)
  return {
    id,
    name: record?.name || shortModelName(id) || 'Assistant',
    record,
    providerBuiltinId: provider?.builtinId,
  }
}
