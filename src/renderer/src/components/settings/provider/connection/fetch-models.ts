import { RequestError } from '../../../../base/api/request-error.ts'
import { renewRefusedToken } from '../../../../lib/provider-sign-in/provider-auth.ts'
import { texts } from '../../../../locales/texts.ts'
import { useChatStore } from '../../../../stores/chat-store.ts'
import { findProvider, isChosen } from '../../../../stores/provider/choices.ts'
import { fillModel } from '../../../../stores/provider/model-edits.ts'
import { findPreset } from '../../../../stores/provider/presets.ts'
import type { ModelRecord, ProviderRecord } from '../../../../stores/provider/records.ts'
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
    const { id, builtinId } = provider
    try {
      const listed = await listModels(provider)
      // Relays list a model once for each of its sources.
      const entries = [...new Map(listed.map((entry) => [entry.id, entry])).values()]
      if (entries.length === 0) {
        const title = texts.t('provider.noModelsFound', { ns: 'settings' })
        return report('info', 'fetching', provider, { title })
      }
      // The list for a signed-in account is complete: a model that it lacks was withdrawn. It is removed even if it is in
      // use, unless the user has edited it.
      const isWhole = findPreset(builtinId)?.cataloguePath !== undefined
      const mustStay = (modelId: string) => !isWhole && isInUse(id, modelId)
      const models = mergeCatalogue(entries, readModels(id), builtinId, mustStay)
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

/** Lists the provider's models. If the sign-in has ended early, it is renewed and the list requested once more. */
async function listModels(provider: ProviderRecord): Promise<ModelRecord[]> {
  try {
    return await fetchModelsFromProvider(provider)
  } catch (error) {
    const isRefused = error instanceof RequestError && error.status === 401
    const apiKey = isRefused ? await renewRefusedToken(provider.id, provider.apiKey) : undefined
    if (apiKey === undefined) throw error
    return fetchModelsFromProvider({ ...provider, apiKey })
  }
}

/** The provider's models as they are now: the user may have edited them while the request was running. */
const readModels = (providerId: string) => findProvider(useProviderStore.getState(), providerId)?.models ?? []

/**
 * Merges the service's list with what the preset knows; what the user has changed holds. Models that the list lacks stay
 * when the user has edited them or they are in use, since many services list less than they have.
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
