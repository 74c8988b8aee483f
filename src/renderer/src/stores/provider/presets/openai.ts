/*
 * Holds OpenAI's models and the two presets that offer them, OpenAI itself and Azure. The list is
 * put together from several tables because their rows differ in what they have in common: some
 * speak the Responses format, some follow the provider's Chat Completions, and two only transcribe
 * speech. The thinking entry of a row has to suit its format, since the Chat Completions entries
 * write `reasoning_effort` into the body while the Responses entries leave the body empty for the
 * adapter to fill.
 */
import type { ModelRecord } from '../records.ts'
import { ALL_COLUMNS, models } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * Overrides the provider's `openai-chat` for a single model; `gpt-5-mini` goes without it and
 * therefore uses `gpt5Chat`.
 */
const RESPONSES: Partial<ModelRecord> = { type: 'openai-responses' }
/**
 * Only the summary departs from what an absent field means, which would be "auto"; both cache
 * fields already count as true when absent. The Codex models are exported with these fields but
 * without a format, which `openaiModels` adds to copies of them.
 */
export const SUMMARY_AND_CACHES: Partial<ModelRecord> = {
  responseSummary: 'detailed',
  enablePromptCache: true,
  enableSystemPromptCache: true,
}

// biome-ignore format: a table reads by its columns
export const codexModels = models(ALL_COLUMNS, [
  ['gpt-5-codex',         'GPT-5 Codex',         400_000, 64_384, true, false, 1.25, 10, 1.25, 0.125, thinking.gpt5],
  ['gpt-5.1-codex',       'GPT-5.1 Codex',       400_000, 64_384, true, false, 1.25, 10, 1.25, 0.125, thinking.gpt5],
  ['gpt-5.1-codex-max',   'GPT-5.1 Codex Max',   400_000, 64_384, true, false, 1.25, 10, 1.25, 0.125, thinking.gpt5],
  ['gpt-5.1-codex-mini',  'GPT-5.1 Codex Mini',  400_000, 64_384, true, false, 0.25,  2, 0.25, 0.025, thinking.gpt5],
  ['gpt-5.2-codex',       'GPT-5.2 Codex',       400_000, 64_384, true, false, 1.75, 14, 1.75, 0.175, thinking.codex],
  ['gpt-5.3-codex',       'GPT-5.3 Codex',       400_000, 64_384, true, false, 1.75, 14, 1.75, 0.175, thinking.codex],
  ['gpt-5.3-codex-spark', 'GPT-5.3 Codex Spark', 128_000, 64_384, true, false,  2.5, 10,  2.5,  0.25, thinking.codex],
], SUMMARY_AND_CACHES)

// biome-ignore format: a table reads by its columns
export const openaiModels: ModelRecord[] = [
  ...models(ALL_COLUMNS, [
    ['gpt-5.2', 'GPT-5.2', 400_000, 64_384, true, false, 1.75, 14, 1.75, 0.175, thinking.gpt52],
    ['gpt-5.1', 'GPT-5.1', 400_000, 64_384, true, false, 1.25, 10, 1.25, 0.125, thinking.gpt51],
    ['gpt-5',   'GPT-5',   400_000, 64_384, true, false, 1.25, 10, 1.25, 0.125, thinking.gpt5],
  ], RESPONSES),
  ...models(ALL_COLUMNS, [
    ['gpt-5-mini', 'GPT-5 Mini', 1_048_576, 16_384,  true, true, 0.25,   2, 0.25, 0.025, thinking.gpt5Chat],
    ['gpt-5-nano', 'GPT-5 Nano', 1_048_576, 16_384, false, true, 0.05, 0.4, 0.05, 0.005, thinking.gpt5Chat],
  ]),
  ...models(ALL_COLUMNS, [
    ['gpt-5-chat',   'GPT-5 Chat',   128_000, 16_384, true, false, 1.25, 10, 1.25, 0.125],
    ['gpt-5.1-chat', 'GPT-5.1 Chat', 128_000, 16_384, true, false, 1.75, 14, 1.75, 0.175, thinking.gpt51],
    ['gpt-5.2-chat', 'GPT-5.2 Chat', 128_000, 16_384, true, false, 1.75, 14, 1.75, 0.175, thinking.gpt52],
  ], RESPONSES),
  ...codexModels.map((model) => ({ ...model, ...RESPONSES })),
  ...models(ALL_COLUMNS, [
    ['gpt-5-pro',   'GPT-5 Pro',   400_000, 272_000, true, false, 15, 120, null, null, thinking.gpt5],
    ['gpt-5.2-pro', 'GPT-5.2 Pro', 400_000, 272_000, true, false, 21, 168, null, null, thinking.gpt5],
  ], { ...RESPONSES, ...SUMMARY_AND_CACHES }),
  ...models(ALL_COLUMNS, [
    ['o3',           'o3',             200_000, 100_000,  true, true,    2,   8,    2,     1, thinking.oSeries],
    ['o4-mini',      'o4 Mini',        200_000, 100_000,  true, true,  1.1, 4.4,  1.1,  0.55, thinking.oSeries],
    ['o3-mini',      'o3 Mini',        200_000, 100_000, false, true,  1.1, 4.4,  1.1,  0.55, thinking.oSeries],
    ['gpt-4.1',      'GPT-4.1',      1_048_576,  32_768,  true, true,    2,   8,    2,   0.5],
    ['gpt-4.1-mini', 'GPT-4.1 Mini', 1_048_576,  32_768,  true, true,  0.4, 1.6,  0.4,   0.1],
    ['gpt-4.1-nano', 'GPT-4.1 Nano', 1_048_576,  32_768, false, true,  0.1, 0.4,  0.1, 0.025],
    ['gpt-4o',       'GPT-4o',         128_000,  16_384,  true, true,  2.5,  10,  2.5,  1.25],
    ['gpt-4o-mini',  'GPT-4o Mini',    128_000,  16_384,  true, true, 0.15, 0.6, 0.15, 0.075],
  ]),
  ...models([], [
    ['gpt-4o-transcribe',      'GPT-4o Transcribe'],
    ['gpt-4o-mini-transcribe', 'GPT-4o Mini Transcribe'],
  ], { category: 'speech' }),
]

/** Where these models are served beside other vendors', their names go without the hyphen. */
export function withoutHyphen(model: ModelRecord): ModelRecord {
  // Returns a copy, because the record belongs to a shared catalogue. A string pattern replaces
  // the first occurrence only: "GPT-5.1 Codex" becomes "GPT 5.1 Codex", and a name without "GPT-",
  // such as "o4 Mini", stays as it is.
  return { ...model, name: model.name.replace('GPT-', 'GPT ') }
}

/**
 * The type here is what a model without its own falls back on: `gpt-4o` is asked in Chat
 * Completions, `gpt-5.2` in the Responses format.
 */
export const openaiPreset: ProviderPreset = {
  builtinId: 'openai',
  name: 'OpenAI',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.openai.com/v1',
  homepage: 'https://openai.com',
  apiKeyUrl: 'https://platform.openai.com/api-keys',
  defaultModels: openaiModels,
}

/**
 * Uses the very same array as OpenAI's preset, so a change to a model reaches both, and so would a
 * mutation of a record at run time.
 */
export const azureOpenaiPreset: ProviderPreset = {
  builtinId: 'azure-openai',
  name: 'Azure OpenAI',
  type: 'openai-chat',
  // Every deployment has an address of its own.
  defaultBaseUrl: '',
  homepage: 'https://azure.microsoft.com/products/ai-services/openai-service',
  apiKeyUrl: 'https://portal.azure.com',
  defaultModels: openaiModels,
}
