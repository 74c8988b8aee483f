import { texts } from '../../../../locales/texts.ts'
import { useChatStore } from '../../../../stores/chat-store.ts'
import { findProvider, isChosen } from '../../../../stores/provider/choices.ts'
import { fillModel } from '../../../../stores/provider/model-edits.ts'
import { findPreset } from '../../../../stores/provider/presets.ts'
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
      const listed = await fetchModelsFromProvider(type, baseUrl, apiKey, builtinId, useSystemProxy)
      // Relays list a model once for each of its sources.
      const entries = [...new Map(listed.map((entry) => [entry.id, entry])).values()]
      if (entries.length === 0) {
        const title = texts.t('provider.noModelsFound', { ns: 'settings' })
        return report('info', 'fetching', provider, { title })
      }
      const models = mergeCatalogue(entries, readModels(id), builtinId, (modelId) => isInUse(id, modelId))
      useProviderStore.getState().setProviderModels(id, models)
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
const readModels = (providerId: string) => findProvider(useProviderStore.getState(), providerId)?.models ?? []

/**
 * The service's list, with what the preset knows, and what the user has changed, which holds. Of the others those stay
 * that somebody would miss: many services list less than they have.
 */
export function mergeCatalogue(
  entries: ModelRecord[],
  own: ModelRecord[],
  builtinId: string | undefined,
  isInUse: (modelId: string) => boolean,
): ModelRecord[] {
  const listed = entries.map((entry) => {
    const known = findPreset(builtinId)?.defaultModels.find(({ id }) => id === entry.id)
    const existing = own.find(({ id }) => id === entry.id)
    const filled = { ...entry, ...existing, ...known }
    return existing ? fillModel(existing, filled) : filled
  })
  const others = own.filter(({ id }) => !entries.some((entry) => entry.id === id))
  return [...listed, ...others.filter(({ id, edited }) => edited || isInUse(id))]
}

function isInUse(providerId: string, modelId: string): boolean {
  const { sessions } = useChatStore.getState()
  return (
    isChosen(useProviderStore.getState(), providerId, modelId) ||
    sessions.some((session) => session.providerId === providerId && session.modelId === modelId)
  )
}
