/*
 * Tests the check of a connection and the fetching of models with the real stores, against servers
 * that give scripted answers. Each test puts a provider record into the store, calls a handler
 * with it and then looks at the store or at the last toast, since that is where the handlers leave
 * their results. One test calls the merging of a fetched list directly, without a server.
 */
import { createServer } from 'node:http'
import { toast } from 'sonner'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { listen } from '#tests/support/listen.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import type { ModelRecord, ProviderRecord } from '../../../../stores/provider/records.ts'

let page: ModelPage
let modules: Awaited<ReturnType<typeof load>>
// The modules are loaded inside the hook because static imports would run before `openModelPage`.
beforeAll(async () => {
  page = await openModelPage()
  modules = await load()
  await beginPage()
})
afterAll(() => page.close())
// `setState` merges, so only the providers are emptied. The active provider and model stay from
// the test before, and a test that depends on them sets them itself.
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
/**
 * The id 'p' is the one that the tests give to store actions and to `activeProviderId`, so a
 * record with another id needs those changed too.
 */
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

/**
 * Undefined before the first toast. Nothing here clears the history between tests, so an expected
 * text should be one that no earlier test produces.
 */
const lastToast = () => toast.getHistory().at(-1) as { title?: string; description?: string } | undefined

test('a check asks the model as a conversation does, and hangs up after its first word', async () => {
  const root = page.model.address
  const sealed = {
    builtinId: 'codex-oauth',
    type: 'openai-responses',
    instructionsPrompt: 'codex-instructions',
  } as const
  // This service refuses requests that its own program would not send.
  const record = provider({ ...sealed, baseUrl: `${root}/as/codex`, models: [model('m')] })
  modules.useProviderStore.setState({ providers: [record] })
  // The answer never ends by itself, so the check can only succeed if it stops at the first word.
  page.model.setScript([{ text: 'Hello' }, { wait: 'forever' }])
  await modules.handleTestConnection(record, 'm')
  expect(lastToast()).toMatchObject({ type: 'success' })
  // Settles once the server sees the connection close. If the check left it open, the test would
  // run into its time limit here.
  await page.model.requests.at(-1)?.hungUp
  expect(page.model.requests.at(-1)?.body).toMatchObject({ model: 'm', input: [{ content: 'Hi' }] })

  const message = "The 'm' model is not supported when using Codex with a ChatGPT account."
  // The service's own words have to reach the user, here from the field `detail` of a refusal.
  page.model.setScript([{ status: 400, body: { detail: message } }])
  await modules.handleTestConnection(record, 'm')
  expect(lastToast()?.description).toContain(message)
})

test('the list of a service replaces the models, but for what the user has set, added and uses', async () => {
  // Off, renamed and with a price of its own: the service lists this id too, and the record must
  // come through unchanged.
  const mine = model('scripted-model', { name: 'Mine', enabled: false, inputPrice: 3 })
  const models = [mine, model('former'), model('chosen'), model('spoken with')]
  const record = provider({ baseUrl: `${page.model.address}/v1`, models })
  const store = modules.useProviderStore
  // The order matters: the conversation begins while 'spoken with' is active, and only then is
  // 'chosen' picked. Each is thus in use in its own way, though the service lists neither.
  store.setState({ providers: [record], activeProviderId: 'p', activeModelId: 'spoken with' })
  modules.useChatStore.getState().createSession('chat')
  store.getState().chooseModel('p', 'chosen')
  store.getState().addModel('p', 'by hand', {})
  // `record` dates from before 'by hand' was added. That model can only be in the result if the
  // merge starts from the store and not from the record passed in.
  await modules.handleFetchModels(record)
  // 'former' is gone, being neither listed nor used, and 'scripted-model-mini' is new. The listed
  // models come first, the kept ones after them.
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
  // The ids stand without `models/`, which `fetchModelsFromProvider` cuts off for this `builtinId`
  // alone.
  expect(fetched?.models.map(({ id }) => id)).toEqual(['scripted-model', 'scripted-model-mini'])
})

// Each row has a name, changes to the record, the service's answer, and either the ids expected
// afterwards or a text that the toast must contain. 'mine' is the active model and survives a
// plain list, but not the whole list of a sign-in. There 'new' gets its id from `slug`, and
// 'inner' is left out as hidden.
test.each<[string, Partial<ProviderRecord>, unknown, string[] | string]>([
  ['a list alone', {}, [{ id: 'one' }], ['one', 'mine']],
  [
    'the list of a sign-in, which is whole',
    { builtinId: 'codex-oauth' },
    {
      models: [
        { slug: 'new', visibility: 'list' },
        { slug: 'inner', visibility: 'hide' },
      ],
    },
    ['new'],
  ],
  ['a refusal that comes as a success', {}, { error: { message: 'Invalid token' } }, 'Invalid token'],
])('models are read from %s', async (_name, more, answer, expected) => {
  // Every request gets the same body with status 200, Node's default. So the refusal is noticed
  // only because `readList` finds no list in it and throws the answer's text.
  const server = await listen(createServer((_request, response) => response.end(JSON.stringify(answer))))
  onTestFinished(server.close)
  const record = provider({ ...more, baseUrl: server.address, models: [model('mine')] })
  modules.useProviderStore.setState({ providers: [record], activeProviderId: 'p', activeModelId: 'mine' })
  await modules.handleFetchModels(record)
  const [fetched] = modules.useProviderStore.getState().providers
  if (typeof expected === 'string') expect(lastToast()?.description).toContain(expected)
  else expect(fetched?.models.map(({ id }) => id)).toEqual(expected)
})

test('a model that the preset knows takes its fields anew, but for what the user has changed', () => {
  // `edited` names only 'name', so that is kept while the price of 1 gives way to the preset's 5.
  // The model also stays switched off, though `edited` doesn't mention `enabled`.
  const own = model('claude-opus-4-6', { name: 'Mine', enabled: false, inputPrice: 1, edited: ['name'] })
  const [merged] = modules.mergeCatalogue([model('claude-opus-4-6')], [own], 'anthropic', () => false)
  expect(merged).toMatchObject({ name: 'Mine', enabled: false, inputPrice: 5 })
})
