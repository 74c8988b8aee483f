/*
 * Describes Google's service as a provider that is spoken to in the Chat Completions format.
 * `models` turns the table into enabled model records, and `thinking` supplies the request fields
 * for the rows that end with one of its entries.
 */
import { LIMITS, models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * A row that ends after its prices, such as those of Gemini 3, yields neither `thinkingConfig` nor
 * `supportsThinking`. The 2.5 rows get both, with a `reasoning_effort` of "medium" in the body.
 */
export const googlePreset: ProviderPreset = {
  builtinId: 'google',
  name: 'Google Gemini',
  type: 'openai-chat',
  defaultBaseUrl: 'https://generativelanguage.googleapis.com/v1beta/openai',
  homepage: 'https://ai.google.dev',
  apiKeyUrl: 'https://aistudio.google.com/apikey',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['gemini-3-pro-preview',   'Gemini 3 Pro Preview',   1_048_576, 65_536, true, true,    2,  12],
    ['gemini-3-flash-preview', 'Gemini 3 Flash Preview', 1_048_576, 65_536, true, true,  0.5,   3],
    ['gemini-2.5-pro',         'Gemini 2.5 Pro',         1_048_576, 65_536, true, true, 1.25,  10, thinking.gemini],
    ['gemini-2.5-flash',       'Gemini 2.5 Flash',       1_048_576, 65_536, true, true,  0.3, 2.5, thinking.gemini],
    ['gemini-2.5-flash-lite',  'Gemini 2.5 Flash-Lite',  1_048_576, 65_536, true, true,  0.1, 0.4, thinking.gemini],
    ['gemini-2.0-flash',       'Gemini 2.0 Flash',       1_048_576,   8192, true, true,  0.1, 0.4],
  ]),
}
