import { expect, test } from 'vitest'
import type { ProviderState } from './choices.ts'
import { createProviderFromPreset, mergeBuiltinPresets } from './preset-merge.ts'
import type { ProviderPreset } from './presets/preset.ts'
import { builtinProviderPresets } from './presets.ts'
import type { ModelRecord, OAuthConfig, ProviderRecord } from './records.ts'

const model = (id: string, more: Partial<ModelRecord> = {}): ModelRecord => ({
  id,
  name: id,
  enabled: true,
  ...more,
})

const preset: ProviderPreset = {
  builtinId: 'vendor',
  name: 'Vendor',
  type: 'openai-chat',
  defaultBaseUrl: 'https://new.test/v2',
  homepage: '',
  defaultModels: [model('a', { inputPrice: 1 }), model('b')],
}

function stateOf(...providers: ProviderRecord[]): ProviderState {
  return {
    providers,
    activeProviderId: null,
    activeModelId: '',
    activeFastModelId: '',
    activeTranslationProviderId: null,
    activeTranslationModelId: '',
    activeSpeechProviderId: null,
    activeSpeechModelId: '',
    _migrated: false,
  }
}

/** What a start makes of a user's record. A second start must find nothing more to change. */
function restart(own: Partial<ProviderRecord>, changes: Partial<ProviderPreset> = {}) {
  const record = { ...createProviderFromPreset(preset), ...own }
  const merged = mergeBuiltinPresets(stateOf(record), [{ ...preset, ...changes }])
  expect(mergeBuiltinPresets(merged, [{ ...preset, ...changes }])).toBe(merged)
  const [provider] = merged.providers
  return Object.fromEntries(Object.entries(provider ?? {}).filter(([key]) => key in own || key in changes))
}

const oauth: OAuthConfig = { authorizeUrl: 'a', tokenUrl: 't', clientId: 'c', usePkce: true }

test.each<[string, Partial<ProviderRecord>, Partial<ProviderPreset>, Partial<ProviderRecord>]>([
  [
    'what the user typed and switched stays',
    { apiKey: 'key', baseUrl: 'https://mine.test', enabled: true, type: 'anthropic' },
    {},
    { apiKey: 'key', baseUrl: 'https://mine.test', enabled: true, type: 'anthropic' },
  ],
  ['the name follows the preset', { name: 'Old name' }, {}, { name: 'Vendor' }],
  [
    'so does what the preset no longer has',
    { userAgent: 'old', useSystemProxy: true, defaultModel: 'x' },
    {},
    {},
  ],
  ['the way to sign in is only added', { authMode: undefined }, { authMode: 'oauth' }, { authMode: 'oauth' }],
  [
    "the user's instructions stay unless the preset has some",
    { instructionsPrompt: 'mine' },
    {},
    { instructionsPrompt: 'mine' },
  ],
  [
    'an earlier default address moves on, however it ends',
    { baseUrl: 'https://old.test/v1/' },
    { earlierBaseUrls: ['https://old.test/v1'] },
    { baseUrl: 'https://new.test/v2' },
  ],
  ['a fixed type is the preset’s', { type: 'anthropic' }, { fixed: ['type'] }, { type: 'openai-chat' }],
  [
    'sign-in settings are filled where the user left them empty',
    { oauthConfig: { ...oauth, clientId: 'mine', tokenUrl: '', extraParams: { a: ' ', b: 'mine' } } },
    { oauthConfig: { ...oauth, redirectPort: 1455, usePkce: false, extraParams: { a: '1', b: '2' } } },
    { oauthConfig: { ...oauth, clientId: 'mine', redirectPort: 1455, extraParams: { a: '1', b: 'mine' } } },
  ],
  [
    'unless they are fixed',
    { oauthConfig: { ...oauth, clientId: 'mine' } },
    { oauthConfig: oauth, fixed: ['oauthConfig'] },
    { oauthConfig: oauth },
  ],
  [
    'models: the preset’s in its order with its prices, the user’s switches, then the user’s own and former ones',
    { models: [model('former'), model('mine'), model('a', { enabled: false, inputPrice: 9, icon: 'own' })] },
    {},
    {
      models: [
        model('a', { enabled: false, inputPrice: 1, icon: 'own' }),
        model('b'),
        model('former'),
        model('mine'),
      ],
    },
  ],
])('%s', (_name, own, changes, expected) => expect(restart(own, changes)).toEqual(expected))

test.each([
  ['the first enabled that sounds fast', [model('big'), model('x-lite'), model('x-flash')], 'x-lite'],
  ['else the first enabled', [model('off-flash', { enabled: false }), model('big')], 'big'],
  ['none while all are switched off', [model('flash', { enabled: false })], ''],
])('the fast model is %s', (_name, models, expected) => {
  const provider = { ...createProviderFromPreset(preset), enabled: true, models }
  expect(mergeBuiltinPresets(stateOf(provider), []).activeFastModelId).toBe(expected)
})

test('the catalogues hold together', () => {
  for (const { builtinId, defaultModel, defaultModels } of builtinProviderPresets) {
    const ids = defaultModels.map(({ id }) => id)
    expect(new Set(ids).size, builtinId).toBe(ids.length)
    if (defaultModel) expect(ids, builtinId).toContain(defaultModel)
    // A field without a value would take away the user's, such as an icon.
    for (const model of defaultModels) expect(Object.values(model), model.id).not.toContain(undefined)
  }
})
