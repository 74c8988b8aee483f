/*
 * Pins down how a provider's record and a model id become the configuration of a request, and
 * which model is chosen when none is named. Small factories build records that are complete but
 * plain, so each case states only the fields it is about. The cases cover the address, the wire
 * format, the fields carried over, and the defaults for chat, fast and speech models.
 */
import { expect, test } from 'vitest'
import type { ModelRecord, ProviderRecord } from './records.ts'
import {
  createProviderConfig,
  resolveProviderDefaultModelId,
  resolveProviderFastModelId,
  resolveProviderSpeechModelId,
} from './request-config.ts'

/**
 * `more` is spread last, so a case can replace any of these fields.
 */
const provider = (more: Partial<ProviderRecord>): ProviderRecord => ({
  id: 'p',
  name: 'P',
  type: 'openai-chat',
  apiKey: '',
  baseUrl: '',
  enabled: true,
  models: [],
  createdAt: 0,
  ...more,
})
/**
 * Has no `type` and no `category`, so format and purpose have to be worked out from elsewhere
 * unless a case sets them.
 */
const model = (id: string, more: Partial<ModelRecord> = {}): ModelRecord => ({
  id,
  name: id,
  enabled: true,
  ...more,
})

test.each<[string, Partial<ProviderRecord>, { type: string; baseUrl?: string }]>([
  [
    'an Anthropic address loses the path that the adapter appends',
    { type: 'anthropic', baseUrl: ' https://host/V1/Messages// ' },
    { type: 'anthropic', baseUrl: 'https://host' },
  ],
  [
    'also in front of a query',
    { type: 'anthropic', baseUrl: 'https://host/v1/messages?team=a' },
    { type: 'anthropic', baseUrl: 'https://host?team=a' },
  ],
  [
    'others lose their closing slashes',
    { baseUrl: 'https://host/v1/ ' },
    { type: 'openai-chat', baseUrl: 'https://host/v1' },
  ],
  [
    'and the path of an operation',
    { baseUrl: 'https://host/v1/chat/completions' },
    { type: 'openai-chat', baseUrl: 'https://host/v1' },
  ],
  ['without an address the adapter takes its own', { baseUrl: '' }, { type: 'openai-chat' }],
  [
    'a model may speak another format, and its address follows',
    { baseUrl: 'https://host/v1', models: [model('m', { type: 'anthropic' })] },
    { type: 'anthropic', baseUrl: 'https://host' },
  ],
  [
    'the coding plan speaks Chat Completions whatever its record says',
    { builtinId: 'bigmodel-coding', type: 'anthropic', models: [model('m', { type: 'anthropic' })] },
    // The address of the preset, since the record has none.
    { type: 'openai-chat', baseUrl: 'https://open.bigmodel.cn/api/coding/paas/v4' },
  ],
])('%s', (_name, record, expected) => {
  // Some records list no model "m"; the configuration must come out all the same.
  const { type, baseUrl } = createProviderConfig(provider(record), 'm')
  // `toEqual` treats an undefined property as absent, so a row without `baseUrl` expects none.
  expect({ type, baseUrl }).toEqual(expected)
})

// The format is inferred from the id only at OpenAI's own address or without one; behind a relay
// the same `gpt-5.6` stays with Chat Completions.
test.each([
  ['gpt-5.6', 'https://api.openai.com/v1', 'openai-responses'],
  ['gpt-5-mini', 'https://api.openai.com/v1', 'openai-chat'],
  ['gpt-5-search-api', 'https://api.openai.com/v1', 'openai-chat'],
  ['gpt-4.5-preview', 'https://api.openai.com/v1', 'openai-chat'],
  ['gpt-5.6', '', 'openai-responses'],
  ['gpt-5.6', 'https://relay.example/v1', 'openai-chat'],
])('%s at "%s" speaks %s', (id, baseUrl, type) => {
  expect(createProviderConfig(provider({ baseUrl, models: [model(id)] }), id).type).toBe(type)
})

test('a configuration carries what the provider and the model say about the request', () => {
  const record = provider({
    apiKey: 'key',
    builtinId: 'vendor',
    requiresApiKey: true,
    useSystemProxy: false,
    userAgent: 'Agent/1',
    instructionsPrompt: '',
    requestOverrides: { omitBodyKeys: ['temperature'] },
    models: [model('m', { responseSummary: 'detailed', enablePromptCache: false })],
  })
  const known = {
    type: 'openai-chat',
    apiKey: 'key',
    providerId: 'p',
    providerBuiltinId: 'vendor',
    requiresApiKey: true,
    useSystemProxy: false,
    userAgent: 'Agent/1',
    requestOverrides: { omitBodyKeys: ['temperature'] },
    enableSystemPromptCache: true,
  }
  expect(createProviderConfig(record, 'm')).toEqual({
    ...known,
    model: 'm',
    responseSummary: 'detailed',
    enablePromptCache: false,
  })
  // An unlisted id is passed on as it is, with the provider's fields and the default for the
  // prompt cache, but without a summary setting.
  expect(createProviderConfig(record, 'not listed')).toEqual({
    ...known,
    model: 'not listed',
    enablePromptCache: true,
  })
})

// The rules apply in this order: "gone" is not in the list, so it is passed over, and "a" is
// disabled, which leaves "b". A disabled model is still taken when there is no other.
test.each([
  ['the one it names', { defaultModel: 'b', models: [model('a'), model('b')] }, 'b'],
  [
    'else the first enabled',
    { defaultModel: 'gone', models: [model('a', { enabled: false }), model('b')] },
    'b',
  ],
  ['else the first', { models: [model('a', { enabled: false })] }, 'a'],
  ['none', {}, ''],
])('the default model of a provider: %s', (_name, record, expected) => {
  expect(resolveProviderDefaultModelId(provider(record))).toBe(expected)
})

// The ids carry no category, so their names must tell: "embed" and "tts" rule out the first two,
// and "whisper" marks the third as speech. Taking simply the first enabled model would give
// `nomic-embed-text`.
test('of a list from a service, what cannot answer is no default, but one of it hears speech', () => {
  const ids = ['nomic-embed-text', 'tts-1', 'whisper-large-v3-turbo', 'large', 'quick-lite']
  const listed = provider({ models: ids.map((id) => model(id)) })
  expect(resolveProviderDefaultModelId(listed)).toBe('large')
  expect(resolveProviderFastModelId(listed)).toBe('quick-lite')
  expect(resolveProviderSpeechModelId(listed)).toBe('whisper-large-v3-turbo')
})

// The category outweighs the switch: the disabled speech model is chosen over the enabled chat
// model.
test('the default for speech is a speech model', () => {
  const models = [model('chat'), model('off', { category: 'speech', enabled: false })]
  expect(resolveProviderSpeechModelId(provider({ models }))).toBe('off')
})
