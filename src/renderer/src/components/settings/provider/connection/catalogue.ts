/** The models that a provider says it has. */
import type { HttpRequest } from '#shared/services/api-proxy.ts'
import { baseAddress, keyHeaders, operationUrl } from '../../../../base/api/address.ts'
import { OPENAI } from '../../../../base/api/openai-api.ts'
import { RequestError, unanswered } from '../../../../base/api/request-error.ts'
import { ipcClient } from '../../../../base/ipc/ipc-client.ts'
import { findPreset } from '../../../../stores/provider/presets.ts'
import type { ModelRecord, ProviderRecord } from '../../../../stores/provider/records.ts'
import {
  normalizeProviderBaseUrl,
  resolveProviderAddress,
} from '../../../../stores/provider/request-config.ts'

/** A public list that tells more about OpenRouter's models than its list in the usual format. */
const OPENROUTER_CATALOGUE = 'https://openrouter.ai/api/frontend/models/find'
const OPENROUTER_LIMIT = 200

/** Asks a provider for its models. Empty for a wire format that has no such list. */
export async function fetchModelsFromProvider(provider: ProviderRecord): Promise<ModelRecord[]> {
  const { type, apiKey, builtinId, useSystemProxy, userAgent } = provider
  const road = useSystemProxy === undefined ? {} : { useSystemProxy }
  if (builtinId === 'openrouter') {
    const request = { url: OPENROUTER_CATALOGUE, headers: {}, ...road }
    return readOpenRouter(await fetchJson(request)).slice(0, OPENROUTER_LIMIT)
  }
  if (type === 'anthropic') return []
  const baseUrl = normalizeProviderBaseUrl(resolveProviderAddress(provider), type)
  const base = baseAddress({ baseUrl, ...(builtinId && { providerBuiltinId: builtinId }) }, OPENAI)
  if (!base) throw unanswered({ error: 'No address', words: { reason: 'noAddress' } })
  const url = operationUrl(base, findPreset(builtinId)?.cataloguePath ?? '/models')
  const headers = { ...(apiKey && keyHeaders(url, apiKey)), ...(userAgent && { 'User-Agent': userAgent }) }
  return readList(await fetchJson({ url, headers, ...road })).flatMap((listed) => {
    // Google's ids begin with `models/`, which the preset and everybody else leave out.
    const id = String(listed.id || listed.slug || '').replace(builtinId === 'google' ? /^models\// : '', '')
    if (!id || listed.visibility === 'hide') return []
    return { id, name: String(listed.display_name || id), enabled: true, ...describeModel(listed) }
  })
}

interface ListedModel {
  id?: unknown
  slug?: unknown
  display_name?: unknown
  visibility?: unknown
  context_window?: unknown
  supported_reasoning_levels?: unknown
  default_reasoning_level?: unknown
}

/**
 * Reads how a list describes its models, as the lists for signed-in accounts do. That helps with models that no preset
 * knows.
 */
function describeModel(listed: ListedModel): Partial<ModelRecord> {
  const levels = listOf<{ effort?: unknown }>(listed.supported_reasoning_levels).map(({ effort }) =>
    String(effort),
  )
  const contextLength = Number(listed.context_window)
  return {
    ...(contextLength > 0 && { contextLength }),
    ...(levels.length && {
      thinkingConfig: {
        bodyParams: {},
        reasoningEffortLevels: levels,
        defaultReasoningEffort: String(listed.default_reasoning_level || levels[0]),
      },
    }),
  }
}

/** Finds the models in a service's answer. Some send a bare list, or call it `models` instead of `data`. */
function readList(answer: unknown): ListedModel[] {
  const { data, models } = Object(answer)
  const list = [answer, data, models].find(Array.isArray)
  // An answer without a list is a refusal: some services send theirs with status 200.
  if (!list) throw new RequestError(JSON.stringify(answer).slice(0, 200), 200)
  return listOf<ListedModel>(list)
}

async function fetchJson({ headers, ...request }: Omit<HttpRequest, 'method' | 'body'>): Promise<object> {
  const answer = await ipcClient.invoke('ApiProxy.request', {
    ...request,
    method: 'GET',
    headers: { 'Content-Type': 'application/json', ...headers },
  })
  if (answer.error !== undefined) throw unanswered(answer)
  const { statusCode, body } = answer
  if (statusCode >= 400) throw new RequestError(body.slice(0, 200), statusCode)
  try {
    return JSON.parse(body) ?? {}
  } catch {
    throw new RequestError(body.slice(0, 200), statusCode)
  }
}

interface OpenRouterModel {
  slug?: string
  id?: string
  name?: string
  context_length?: number
}

function readOpenRouter(answer: { data?: { models?: unknown } | unknown[] }): ModelRecord[] {
  const { data } = answer
  const models = data && 'models' in data ? data.models : data
  return listOf<OpenRouterModel>(models).flatMap(
    ({ slug, id = slug, name, context_length: contextLength }) => {
      const modelId = slug || id
      if (!modelId) return []
      return { id: modelId, name: name || modelId, enabled: true, ...(contextLength && { contextLength }) }
    },
  )
}

const listOf = <Item extends object>(value: unknown): Item[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'object' && item !== null) : []
