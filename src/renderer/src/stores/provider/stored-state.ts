import type { ProviderState } from './choices.ts'
import type { ModelRecord, ProviderRecord } from './records.ts'

/** What is no provider or model is left out, so that it cannot keep the others from loading. */
export function checkStoredState(stored: Partial<ProviderState>): object {
  return { ...stored, providers: recordsOf<ProviderRecord>(stored.providers).map(completeProvider) }
}

type Stored<Value> = Partial<Value> & { id: string }

function recordsOf<Value>(list: unknown): Stored<Value>[] {
  return Array.isArray(list) ? list.filter((item) => typeof item?.id === 'string') : []
}

function completeProvider(record: Stored<ProviderRecord>): object {
  return {
    ...record,
    name: record.name ?? '',
    type: record.type ?? 'openai-chat',
    baseUrl: record.baseUrl ?? '',
    enabled: record.enabled ?? false,
    models: recordsOf<ModelRecord>(record.models),
    createdAt: record.createdAt ?? 0,
  }
}
