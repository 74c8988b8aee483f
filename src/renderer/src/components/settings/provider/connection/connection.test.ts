import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import type { ModelRecord, ProviderRecord } from '../../../../stores/provider/records.ts'

let page: ModelPage
let modules: Awaited<ReturnType<typeof load>>
beforeAll(async () => {
  page = await openModelPage()
  modules = await load()
  await beginPage()
})
afterAll(() => page.close())
beforeEach(() => modules.useProviderStore.setState({ providers: [] }))

const load = async () => ({
  ...(await import('./test-connection.ts')),
  ...(await import('./fetch-models.ts')),
  ...(await import('../../../../stores/provider-store.ts')),
  ...(await import('../../../../stores/chat-store.ts')),
})

const model = (id: string, more: Partial<ModelRecord> = {}): ModelRecord => ({
  id,
  name: id,
  enabled: true,
  ...more,
})
const provider = (more: Partial<ProviderRecord>): ProviderRecord => ({
  id: 'p',
  name: 'Ours',
  type: 'openai-chat',
  apiKey: 'key',
  baseUrl: 'https://host.test/v1/',
  enabled: true,
  models: [],
  createdAt: 0,
  ...more,
})

const hi = [{ role: 'user', content: 'Hi' }]
const bearer = { 'Content-Type': 'application/json', Authorization: 'Bearer key' }

test.each<[string, Partial<ProviderRecord>, object, object]>([
  [
    'Chat Completions',
    {},
    { url: 'https://host.test/v1/chat/completions', headers: bearer },
    { model: 'm', max_tokens: 1, messages: hi },
  ],
  [
    'Responses, for a model that speaks it',
    { models: [model('m', { type: 'openai-responses' })], userAgent: 'Agent/1', useSystemProxy: true },
    {
      url: 'https://host.test/v1/responses',
      headers: { ...bearer, 'User-Agent': 'Agent/1' },
      useSystemProxy: true,
    },
    { model: 'm', input: 'Hi', max_output_tokens: 1, stream: false },
  ],
  [
    'Anthropic',
    { type: 'anthropic' },
    {
      url: 'https://host.test/v1/messages',
      headers: { 'Content-Type': 'application/json', 'x-api-key': 'key', 'anthropic-version': '2023-06-01' },
    },
    { model: 'm', max_tokens: 1, messages: hi },
  ],
  [
    'Anthropic under a path of its own',
    { type: 'anthropic', builtinId: 'bigmodel', baseUrl: 'https://host.test/api' },
    { url: 'https://host.test/api/messages', headers: bearer },
    { model: 'm', max_tokens: 1, messages: hi },
  ],
  [
    'a service without a key at its standard address',
    { apiKey: '', baseUrl: '' },
    {
      url: 'https://api.openai.com/v1/chat/completions',
      headers: { 'Content-Type': 'application/json' },
    },
    { model: 'm', max_tokens: 1, messages: hi },
  ],
  [
    'a model on this machine, which may have to be loaded first',
    { baseUrl: 'http://localhost:11434/v1' },
    { url: 'http://localhost:11434/v1/chat/completions', headers: bearer, limitMs: 180_000 },
    { model: 'm', max_tokens: 1, messages: hi },
  ],
])('a check in the format of %s', (_name, record, request, body) => {
  const { body: sent, ...rest } = modules.buildTestRequest(provider(record), 'm')
  expect(rest).toEqual({ method: 'POST', ...request })
  expect(sent).toBe(JSON.stringify(body))
})

test('the list of a service replaces the models, but for what the user has set, added and uses', async () => {
  const mine = model('scripted-model', { name: 'Mine', enabled: false, inputPrice: 3 })
  const models = [mine, model('former'), model('chosen'), model('spoken with')]
  const record = provider({ baseUrl: `${page.model.address}/v1`, models })
  const store = modules.useProviderStore
  store.setState({ providers: [record], activeProviderId: 'p', activeModelId: 'spoken with' })
  modules.useChatStore.getState().createSession('chat')
  store.getState().chooseModel('p', 'chosen')
  store.getState().addModel('p', 'by hand', {})
  await modules.handleFetchModels(record)
  expect(store.getState().providers[0]?.models).toEqual([
    mine,
    model('scripted-model-mini'),
    model('chosen'),
    model('spoken with'),
    model('by hand', { edited: ['id'] }),
  ])
})

test('Google lists its models under the names that the preset has for them', async () => {
  const record = provider({ builtinId: 'google', baseUrl: `${page.model.address}/v1beta/openai` })
  modules.useProviderStore.setState({ providers: [record] })
  await modules.handleFetchModels(record)
  const [fetched] = modules.useProviderStore.getState().providers
  expect(fetched?.models.map(({ id }) => id)).toEqual(['scripted-model', 'scripted-model-mini'])
})

test('a model that the preset knows takes its fields anew, but for what the user has changed', () => {
  const own = model('claude-opus-4-6', { name: 'Mine', enabled: false, inputPrice: 1, edited: ['name'] })
  const [merged] = modules.mergeCatalogue([model('claude-opus-4-6')], [own], 'anthropic', () => false)
  expect(merged).toMatchObject({ name: 'Mine', enabled: false, inputPrice: 5 })
})
