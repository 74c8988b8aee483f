import type { UnifiedMessage } from '../../../lib/api/messages.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'

export interface AnswerModel {
  id: string
  name: string
  record: ModelRecord | undefined
  providerBuiltinId: string | undefined
}

/** Who wrote the answer. Those from before this was recorded are signed by the model that is chosen now. */
export function useAnswerModel({
  providerId,
  modelId,
}: Pick<UnifiedMessage, 'providerId' | 'modelId'>): AnswerModel {
  const id = useProviderStore((state) => modelId ?? state.activeModelId)
  const provider = useProviderStore(({ providers, activeProviderId }) =>
    providers.find((candidate) => candidate.id === (modelId ? providerId : activeProviderId)),
  )
  const record = provider?.models.find((model) => model.id === id)
  return { id, name: record?.name || shortenModelId(id), record, providerBuiltinId: provider?.builtinId }
}

/** "anthropic/claude-sonnet-4-20250514" is known as claude-sonnet-4. */
export function shortenModelId(id: string): string {
  return id.slice(id.lastIndexOf('/') + 1).replace(/-\d{8}$/, '') || 'Assistant'
}
