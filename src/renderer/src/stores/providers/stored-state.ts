/*
 * Prepares a stored provider list for loading: entries that are not objects with a text `id` are
 * dropped, and the others get defaults for missing fields. The rest of the state passes through
 * unchanged.
 */
import type { ProviderState } from './choices.ts'
import type { ProviderRecord } from './records.ts'

/** What is no provider is left out, so that it cannot keep the others from loading. */
export function checkStoredState(stored: Partial<ProviderState>): object {
  const providers = Array.isArray(stored.providers) ? stored.providers.filter(isProvider) : []
  return { ...stored, providers: providers.map(completeProvider) }
}

type StoredProvider = Partial<ProviderRecord> & { id: string }

function isProvider(value: unknown): value is StoredProvider {
  return typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'string'
}

function completeProvider(record: StoredProvider): Omit<ProviderRecord, 'apiKey'> {
  // `??` replaces only null and undefined, so an empty address or a false switch stays.
  return {
    ...record,
    name: record.name ?? '',
    type: record.type ?? 'openai-chat',
    baseUrl: record.baseUrl ?? '',
    enabled: record.enabled ?? false,
    models: Array.isArray(record.models) ? record.models : [],
    createdAt: record.createdAt ?? 0,
  }
}
