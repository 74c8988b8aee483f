/*
 * Runs the logic of the provider dialog against the store of a started application. Each test
 * builds a draft, completes it from the current state, and then saves it or looks for problems.
 * All tests share that store, so what one saves is there for the next, and the first relies on
 * nothing having been chosen yet.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
let choices: typeof import('./provider-choice.ts')
let store: typeof import('../../stores/provider-store.ts').useProviderStore

beforeAll(async () => {
  // The modules are imported here because static imports would run before the application has
  // started.
  app = await startApplicationForPage()
  choices = await import('./provider-choice.ts')
  const providers = await import('../../stores/provider-store.ts')
  providers.initProviderStore()
  await providers.recallProviderSecrets()
  store = providers.useProviderStore
})
afterAll(() => app.close())

const idOf = (builtinId: string) => store.getState().addProviderFromPreset(builtinId) ?? ''

test('the first provider that works also takes the side requests and the translations', () => {
  const { startDraft, completeDraft, saveChoice } = choices
  expect(startDraft(store.getState())).toEqual({ providerId: '' })
  // The draft names no model, so `completeDraft` fills one in, and `saveChoice` uses it for the
  // chat and for translations that have no usable provider.
  const draft = { providerId: idOf('anthropic'), apiKey: 'key' }
  saveChoice(completeDraft(store.getState(), draft))
  expect(store.getState()).toMatchObject({
    activeProviderId: draft.providerId,
    activeModelId: 'claude-opus-4-6',
    activeFastModelId: 'claude-haiku-4-5-20251001',
    activeTranslationProviderId: draft.providerId,
    activeTranslationModelId: 'claude-opus-4-6',
  })
  expect(startDraft(store.getState())).toEqual({ providerId: draft.providerId })
})

test('a key that arrives while the dialog is open survives saving it', () => {
  const { completeDraft, findProblems, saveChoice } = choices
  const draft = { providerId: idOf('deepseek'), modelId: 'deepseek-reasoner' }
  // Without a key in the draft, `completeDraft` takes the one in the store, which is still empty
  // here.
  expect(findProblems(completeDraft(store.getState(), draft)).apiKey).toBe('noApiKey')
  store.getState().updateProvider(draft.providerId, { apiKey: 'from the keyring' })
  // The choice is completed anew since it is a snapshot: `saveChoice` writes the key it holds, and
  // an earlier choice would write the empty one.
  saveChoice(completeDraft(store.getState(), draft))
  expect(store.getState().getActiveProviderConfig()).toMatchObject({
    apiKey: 'from the keyring',
    model: 'deepseek-reasoner',
  })
})

// 'localhost:8080/v1' does parse as a URL, but with the protocol 'localhost:', so it is refused.
// The '…' of a shortened key lies outside the printable ASCII characters that a key may have.
test.each<[string, object, object]>([
  ['a key between blanks', { apiKey: ' sk-1\n' }, {}],
  ['a shortened key', { apiKey: 'sk-1…' }, { apiKey: 'invalidApiKey' }],
  ['an address without its beginning', { baseUrl: 'localhost:8080/v1' }, { baseUrl: true }],
  ['an address that nobody knows', { baseUrl: 'https://api.ombrel.example/v1' }, { baseUrl: true }],
  ['no model', { modelId: ' ' }, { modelId: true }],
  [
    'no key for a service of the user',
    { providerId: 'new', baseUrl: 'http://localhost/v1', modelId: 'm' },
    {},
  ],
])('%s', (_name, draft, problems) => {
  const choice = choices.completeDraft(store.getState(), {
    providerId: idOf('openai'),
    apiKey: 'k',
    ...draft,
  })
  // Fields without a problem are false and are dropped, so {} means that there is none.
  const found = Object.entries(choices.findProblems(choice)).filter(([, problem]) => problem)
  expect(Object.fromEntries(found)).toEqual(problems)
})
