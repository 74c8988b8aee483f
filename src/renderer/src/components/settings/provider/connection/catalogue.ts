/** The models that a provider says it has. */
import type { HttpRequest } from '#shared/services/api-proxy.ts'
import { baseAddress } from '../../../../base/api/address.ts'
import { OPENAI } from '../../../../base/api/openai-api.ts'
import type { ProviderType } from '../../../../base/api/provider.ts'
import { RequestError } from '../../../../base/api/request-error.ts'
import { ipcClient } from '../../../../base/ipc/ipc-client.ts'
import type { ModelRecord } from '../../../../stores/provider/records.ts'
import { normalizeProviderBaseUrl } from '../../../../stores/provider/request-config.ts'

/** Public, and tells more than its list in the usual format. */
const OPENROUTER_CATALOGUE = 'https://openrouter.ai/api/frontend/models/find'
const OPENROUTER_LIMIT = 200

/** Empty for a format that has no catalogue. */
export async function fetchModelsFromProvider(
  type: ProviderType,
  baseUrl: string,
  apiKey: string,
  builtinId: string | undefined,
  useSystemProxy: boolean | undefined,
): Promise<ModelRecord[]> {
  const road = useSystemProxy === undefined ? {} : { useSystemProxy }
  if (builtinId === 'openrouter') {
    const request = { url: OPENROUTER_CATALOGUE, headers: {}, ...road }
    return readOpenRouter(await fetchJson(request)).slice(0, OPENROUTER_LIMIT)
  }
  if (type === 'anthropic') return []
  const address = { type, apiKey, model: '', baseUrl: normalizeProviderBaseUrl(baseUrl, type) }
  const base = baseAddress({ ...address, ...(builtinId && { providerBuiltinId: builtinId }) }, OPENAI)
  if (!base) throw new Error('No address')
  const headers = { ...(apiKey && { Authorization: `Bearer ${apiKey}` }) }
  const { data } = (await fetchJson({ url: `${base}/models`, headers, ...road })) as { data?: unknown }
  return listOf<{ id?: unknown }>(data)
    .filter(({ id }) => typeof id === 'string' && id !== '')
    .map(({ id }) => {
      // Google puts the name of the list before it, without which the preset and everybody else know the model.
      const modelId = String(id).replace(builtinId === 'google' ? /^models\// : '', '')
      return { id: modelId, name: modelId, enabled: true }
    })
}

async function fetchJson({ headers, ...request }: Omit<HttpRequest, 'method' | 'body'>): Promise<object> {
  const { statusCode, body, error } = await ipcClient.invoke('ApiProxy.request', {
    ...request,
    method: 'GET',
    headers: { 'Content-Type': 'application/json', ...headers },
  })
  if (error !== undefined) throw new RequestError(error)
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
