import { texts } from '../../../../locales/texts.ts'
import { builtinProviderPresets } from '../../../../stores/provider/presets.ts'
import type { ModelRecord, ProviderRecord } from '../../../../stores/provider/records.ts'
import { resolveProviderAddress } from '../../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../../stores/provider-store.ts'
import { adoptProvider } from './adopt-provider.ts'
import { fetchModelsFromProvider } from './catalogue.ts'
import { whileMarked } from './connection-work.ts'
import { ensureAuthForRequest } from './ensure-auth.ts'
import { explainConnection, report } from './report.ts'

export function handleFetchModels(shown: ProviderRecord): Promise<void> {
  return whileMarked('fetching', shown.id, async () => {
    const provider = await ensureAuthForRequest('fetching', shown)
    if (!provider) return
    const { id, type, apiKey, builtinId, useSystemProxy } = provider
    try {
      const baseUrl = resolveProviderAddress(provider)
      const entries = await fetchModelsFromProvider(type, baseUrl, apiKey, builtinId, useSystemProxy)
      if (entries.length === 0) {
        const title = texts.t('provider.noModelsFound', { ns: 'settings' })
        return report('info', 'fetching', provider, { title })
      }
      useProviderStore.getState().setProviderModels(id, mergeCatalogue(entries, readModels(id), builtinId))
      const description = await adoptProvider(id)
      report('success', 'fetching', provider, {
        title: texts.t('provider.fetchedModels', { ns: 'settings', count: entries.length }),
        description,
      })
    } catch (error) {
      report('error', 'fetching', provider, {
        title: texts.t('provider.fetchModelsFailed', { ns: 'settings' }),
        description: explainConnection(error, provider, 'catalogue'),
      })
    }
  })
}

/** As they are once the answer is here: the user may have edited them meanwhile. */
const readModels = (providerId: string) =>
  useProviderStore.getState().providers.find(({ id }) => id === providerId)?.models ?? []

/** What the preset knows of a model holds, then what the user has set, then the catalogue; the switch is the user's. */
export function mergeCatalogue(
  entries: ModelRecord[],
  own: ModelRecord[],
  builtinId: string | undefined,
): ModelRecord[] {
  const preset = builtinProviderPresets.find((candidate) => candidate.builtinId === builtinId)
  return entries.map((entry) => {
    const known = preset?.defaultModels.find(({ id }) => id === entry.id)
    const existing = own.find(({ id }) => id === entry.id)
    if (!known) return { ...entry, ...existing }
    return { ...entry, ...known, enabled: existing?.enabled ?? known.enabled }
  })
}
