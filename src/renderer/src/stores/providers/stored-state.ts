import type { ProviderState } from './choices.ts'
import type { ProviderRecord } from './records.ts'

/**
 * Checks what `config.json` holds, which people edit by hand: what is no provider is left out, so that it
 * cannot keep the others from loading. Secrets are empty until they come from the protected storage.
 */
export function readStoredState(stored: unknown): Partial<ProviderState> {
  if (typeof stored !== 'object' || stored === null) return {}
  const state = stored as Partial<ProviderState>
  const providers = Array.isArray(state.providers) ? state.providers.filter(isProvider) : []
  return { ...state, providers: providers.map(completeProvider) }
}

function isProvider(value: unknown): value is Partial<ProviderRecord> & { id: string } {
  return typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'string'
}

function completeProvider(record: Partial<ProviderRecord> & { id: string }): ProviderRecord {
  return {
    ...record,
    name: record.name ?? '',
    type: record.type ?? 'openai-chat',
    apiKey: record.apiKey ?? '',
    baseUrl: record.baseUrl ?? '',
    enabled: record.enabled ?? false,
    models: Array.isArray(record.models) ? record.models : [],
    createdAt: record.createdAt ?? 0,
    ...(record.oauth && { oauth: { ...record.oauth, accessToken: record.oauth.accessToken ?? '' } }),
    ...(record.channel && { channel: { ...record.channel, appToken: record.channel.appToken ?? '' } }),
  }
}
