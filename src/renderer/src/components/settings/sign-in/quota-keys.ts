import type { ProviderRecord } from '../../../stores/provider/records.ts'

export const reportsQuota = ({ builtinId }: ProviderRecord) => builtinId === 'codex-oauth'

/** The keys under which a provider's quota may be stored, the surest first. */
export const quotaKeys = (provider: ProviderRecord): string[] =>
  reportsQuota(provider) ? [provider.id, 'codex-oauth', 'codex'] : []
