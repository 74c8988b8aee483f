import type { ProviderRecord } from '../../../stores/provider/records.ts'

export const reportsQuota = ({ builtinId }: ProviderRecord) => builtinId === 'codex-oauth'

/** Under which a provider's quota may stand, the surest first. */
export const quotaKeys = (provider: ProviderRecord): string[] =>
  reportsQuota(provider) ? [provider.id, 'codex-oauth', 'codex'] : []
