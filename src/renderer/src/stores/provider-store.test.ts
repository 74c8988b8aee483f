/*
 * Runs the provider store against a started application, with its real `config.json` and secret
 * storage. One application serves the whole run, and a new start of the page is played by
 * resetting the modules and importing the store again. A test loads a page, recalls the secrets
 * where it needs them, changes the store through its actions, and then looks at the state, the
 * file or a second page. Saving goes on in the background, so checks of the file and of stored
 * secrets are retried until they hold.
 */
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { builtinProviderPresets } from './provider/presets.ts'
import type { ProviderRecord } from './provider/records.ts'

let app: Application
let page: ChannelClient | undefined

beforeAll(async () => {
  app = await startApplicationForPage()
})
// The page is closed first, which waits for its last change to be saved; a late save could
// otherwise write the file again after its removal. `force` lets a test pass that never wrote one.
afterEach(async () => {
  await closePage()
  await rm(join(app.dataDir, 'config.json'), { force: true })
})
afterAll(() => app.close())

async function closePage() {
  // The host answers this once the last change is saved.
  await page?.invoke('ConfigStore.get', '')
  page?.close()
  page = undefined
}

/** A page without stores yet; what an earlier one had in memory is gone. */
async function openPage() {
  await closePage()
  // From here on, dynamic imports evaluate their modules again, so the client and the stores are
  // new instances.
  vi.resetModules()
  const { ipcClient } = await import('../base/ipc/ipc-client.ts')
  page = ipcClient
  return ipcClient
}

/**
 * The store skips hydration by itself, so nothing is loaded before `rehydrate`.
 * `initProviderStore` has by then registered the preset merge, which has therefore run when this
 * returns. Recalling the secrets is left to the caller.
 */
async function loadPage() {
  const ipcClient = await openPage()
  const module = await import('./provider-store.ts')
  // The spy still passes calls on to the host. It is set before the store loads, so that writes
  // during loading are recorded too.
  const requests = vi.spyOn(ipcClient as { invoke(name: string): unknown }, 'invoke')
  module.initProviderStore()
  await module.useProviderStore.persist.rehydrate()
  return { ...module, ipcClient, requests, store: module.useProviderStore }
}

/**
 * Rejects while there is no file yet, which `vi.waitFor` takes as one more reason to try again.
 */
const configFile = () => readFile(join(app.dataDir, 'config.json'), 'utf8')

/**
 * `type` is widened to string here, so a test that hands this to `addProvider` states it again as
 * a literal.
 */
const custom = { id: 'mine', name: 'Mine', type: 'openai-chat', baseUrl: '', enabled: true, models: [] }

/** Each preset has a record from the start. */
const findBuiltin = ({ providers }: { providers: ProviderRecord[] }, builtinId: string) =>
  providers.find((provider) => provider.builtinId === builtinId)?.id ?? ''

test('a first start offers every provider and chooses one; a second start writes nothing', async () => {
  const first = await loadPage()
  await first.recallProviderSecrets()
  const state = first.store.getState()
  const active = state.getActiveProvider()
  expect(state.providers).toHaveLength(builtinProviderPresets.length)
  expect(state.providers.filter(({ enabled }) => enabled).map(({ builtinId }) => builtinId)).toEqual([
    'ombrel-ai',
    'moonshot-coding',
    'qwen-coding',
    'baidu-coding',
    'minimax-coding',
    'bigmodel-coding',
  ])
  expect(state).toMatchObject({
    activeProviderId: active?.id,
    activeModelId: 'mimo-v2-flash',
    activeFastModelId: 'mimo-v2-flash',
    activeTranslationProviderId: active?.id,
    activeTranslationModelId: 'mimo-v2-flash',
    activeSpeechProviderId: null,
  })
  await vi.waitFor(async () => expect(await configFile()).toContain('bigmodel'), SOON)

  const second = await loadPage()
  await second.recallProviderSecrets()
  expect(second.store.getState().providers).toEqual(state.providers)
  // Matches writes to the settings and to the secret storage alike. A merge that changes nothing
  // returns the same state, and then the store is not set.
  expect(second.requests.mock.calls.filter(([name]) => name.endsWith('.set'))).toEqual([])
})

test('what is no provider, model or choice in an edited file keeps nothing else from loading', async () => {
  const client = await openPage()
  // This record lacks a name and a type, and one of its models is null. Beside it in the list
  // stand a null and a text, and the chosen model is a number.
  const mine = { id: 'mine', enabled: true, models: [null, { id: 'm', name: 'M', enabled: true }] }
  const providers = [null, mine, 'text']
  await client.invoke('ConfigStore.set', {
    key: 'Zenthari-providers',
    value: { state: { providers, activeProviderId: 'mine', activeModelId: 5 }, version: 0 },
  })
  const { store, recallProviderSecrets } = await loadPage()
  await recallProviderSecrets()
  expect(store.getState()).toMatchObject({ activeProviderId: 'mine', activeModelId: '' })
  // Of the three stored entries only `mine` is left, next to the presets.
  expect(store.getState().providers).toHaveLength(builtinProviderPresets.length + 1)
  expect(store.getState().getProviderConfigById('mine', 'm')).toMatchObject({ type: 'openai-chat' })
})

test('what the user has changed of a built-in model, and which ones were deleted, outlives a start', async () => {
  const { store } = await loadPage()
  const { updateModel, removeModel, addModel } = store.getState()
  const id = findBuiltin(store.getState(), 'anthropic')
  const [first = '', second = '', third = ''] =
    store
      .getState()
      .providers.find((provider) => provider.id === id)
      ?.models.map((model) => model.id) ?? []
  // Three cases follow: `first` is edited, `second` stays deleted, `third` is deleted and added
  // again. The price given as undefined is removed, and the preset must not bring it back on the
  // next start.
  updateModel(id, first, { name: 'Mine', inputPrice: 1, cacheHitPrice: undefined })
  removeModel(id, second)
  removeModel(id, third)
  // A model that is added again by its id alone gets all that its preset knows of it.
  addModel(id, third, { contextLength: 5 })
  // This is the last of the edits, so once it is in the file the earlier ones are too.
  await vi.waitFor(async () => expect(await configFile()).toContain('"contextLength": 5'), SOON)

  const models = (await loadPage()).store.getState().providers.find((provider) => provider.id === id)?.models
  // The output price was not edited and still comes from the preset.
  expect(models?.find((model) => model.id === first)).toMatchObject({
    name: 'Mine',
    inputPrice: 1,
    outputPrice: 25,
  })
  expect(models?.find((model) => model.id === first)).not.toHaveProperty('cacheHitPrice')
  expect(models?.map((model) => model.id)).not.toContain(second)
  expect(models?.find((model) => model.id === third)).toMatchObject({ outputPrice: 15, contextLength: 5 })
})

test('keys and tokens live in the protected storage, not in the file, and go with their provider', async () => {
  const refreshToken = { owner: 'mine', field: 'oauth.refreshToken' }
  const { store, ipcClient, recallProviderSecrets } = await loadPage()
  await recallProviderSecrets()
  store.getState().addProvider({
    ...custom,
    type: 'openai-chat',
    createdAt: 1,
    apiKey: 'secret-1',
    oauth: { accessToken: 'secret-2', refreshToken: 'secret-3', expiresAt: 5 },
    channel: { appId: 'app', appToken: 'secret-4', accessToken: 'secret-5', channelType: 'sms' },
  })
  const before = store.getState().providers.at(-1)
  // The provider has to be in the file first; otherwise the missing keys would prove nothing.
  await vi.waitFor(async () => expect(await configFile()).toContain('Mine'), SOON)
  // The five secret values share this prefix, so one check covers them.
  expect(await configFile()).not.toContain('secret-')
  await vi.waitFor(
    async () => expect(await ipcClient.invoke('SecretStore.get', refreshToken)).toBe('secret-3'),
    SOON,
  )

  const reloaded = await loadPage()
  await reloaded.recallProviderSecrets()
  // The keys are back in their places in the record, although the file lacks them.
  expect(reloaded.store.getState().providers.at(-1)).toEqual(before)

  reloaded.store.getState().removeProvider('mine')
  await vi.waitFor(async () => {
    expect(await reloaded.ipcClient.invoke('SecretStore.get', refreshToken)).toBeNull()
  }, SOON)
})

test('side requests go to the fast model of the provider that answers', async () => {
  const { store, recallProviderSecrets } = await loadPage()
  await recallProviderSecrets()
  // The getters and actions of this snapshot work on the current state, but its plain values do
  // not change. Those are read through `store.getState()` again.
  const state = store.getState()
  const id = (builtinId: string) => findBuiltin(store.getState(), builtinId)
  // These three are off at a first start, so toggling switches them on.
  for (const name of ['anthropic', 'deepseek', 'openai']) state.toggleProviderEnabled(id(name))
  state.chooseModel(id('anthropic'))
  const { findFastModel } = await import('../lib/agent/fast-model.ts')
  const fastModel = () => {
    const answering = state.getActiveProviderConfig()
    return answering && findFastModel(answering)?.model
  }
  expect(state.getActiveProviderConfig()).toMatchObject({ model: 'claude-opus-4-6', type: 'anthropic' })
  // The fast model that was chosen so far is another provider's, and is used again once that provider answers.
  expect(fastModel()).toBe('claude-haiku-4-5-20251001')
  expect(store.getState().activeFastModelId).toBe('mimo-v2-flash')
  state.setActiveFastModel('claude-opus-4-6')
  expect(fastModel()).toBe('claude-opus-4-6')
  state.toggleModelEnabled(id('anthropic'), 'claude-opus-4-6')
  expect(fastModel()).toBe('claude-haiku-4-5-20251001')
  // Switched on again so that it is the answering model once more, which the fallback below relies
  // on.
  state.toggleModelEnabled(id('anthropic'), 'claude-opus-4-6')

  expect(state.getSpeechProviderConfig()).toBeNull()
  // Choosing the provider also chooses a speech model; the getter returns null without both.
  state.setActiveSpeechProvider(id('openai'))
  expect(state.getSpeechProviderConfig()).toMatchObject({ model: 'gpt-4o-transcribe' })

  state.setActiveFastModel('')
  // `updateProvider` does not settle the choice, so the active model keeps its id though the list
  // no longer has it. With no enabled model left, the side work falls to the answering model
  // itself.
  state.updateProvider(id('anthropic'), { models: [{ id: 'off', name: '', enabled: false }] })
  expect(fastModel()).toBe('claude-opus-4-6')
  // No provider was given a key in this test, so none takes over. The model id stays behind as it
  // was.
  state.removeProvider(id('anthropic'))
  expect(store.getState()).toMatchObject({ activeProviderId: null, activeModelId: 'claude-opus-4-6' })
  expect(state.getActiveProviderConfig()).toBeNull()
})

test('what is off or gone is used no longer: the next that works takes its place, until it is back', async () => {
  const { store, recallProviderSecrets } = await loadPage()
  await recallProviderSecrets()
  const state = store.getState()
  const answering = () => {
    const provider = state.getActiveProvider()
    return provider && `${provider.builtinId} ${store.getState().activeModelId}`
  }
  const id = (builtinId: string) => findBuiltin(store.getState(), builtinId)
  for (const name of ['anthropic', 'deepseek', 'openai']) state.toggleProviderEnabled(id(name))
  // Only these two get a key, so only they can stand in for each other.
  for (const name of ['anthropic', 'deepseek']) state.updateProvider(id(name), { apiKey: 'key' })

  state.chooseModel(id('deepseek'), 'deepseek-reasoner')
  state.toggleProviderEnabled(id('deepseek'))
  expect(answering()).toBe('anthropic claude-opus-4-6')
  // The other providers are on, but have no key.
  state.toggleProviderEnabled(id('anthropic'))
  expect(answering()).toBeNull()
  // A provider that is off is refused even when it is asked for by its id.
  expect(state.getProviderConfigById(id('anthropic'), 'claude-opus-4-6')).toBeNull()
  state.toggleProviderEnabled(id('deepseek'))
  expect(answering()).toBe('deepseek deepseek-reasoner')

  state.toggleProviderEnabled(id('anthropic'))
  state.removeProvider(id('deepseek'))
  expect(answering()).toBe('anthropic claude-opus-4-6')

  // A single model that is off or gone is replaced in the same way.
  state.toggleModelEnabled(id('anthropic'), 'claude-opus-4-6')
  expect(answering()).toBe('anthropic claude-sonnet-4-6')
  state.toggleModelEnabled(id('anthropic'), 'claude-opus-4-6')
  expect(answering()).toBe('anthropic claude-opus-4-6')
  state.removeModel(id('anthropic'), 'claude-opus-4-6')
  expect(answering()).toBe('anthropic claude-sonnet-4-6')
})

// The columns are the start of the test's name, whether the second provider is on, and the id of
// the one expected to answer.
test.each([
  ['the next that works answers in place of', true, 'second'],
  ['nobody answers in place of', false, undefined],
])(
  '%s a provider that an earlier version left chosen though it is off',
  async (_name, enabled, answering) => {
    // Needs no key, so whether it can answer depends on its being enabled.
    const provider = {
      ...custom,
      requiresApiKey: false,
      baseUrl: 'http://localhost',
      models: [{ id: 'a', enabled: true }],
    }
    const providers = [
      { ...provider, id: 'first', enabled: false },
      { ...provider, id: 'second', enabled },
    ]
    const state = { providers, activeProviderId: 'first', activeModelId: 'a' }
    const client = await openPage()
    // Written straight to the settings, since `toggleProviderEnabled` settles the choice and would
    // not leave a provider chosen that is off.
    await client.invoke('ConfigStore.set', { key: 'Zenthari-providers', value: { state, version: 0 } })
    const { store, recallProviderSecrets } = await loadPage()
    await recallProviderSecrets()
    expect(store.getState().getActiveProvider()?.id).toBe(answering)
  },
)
