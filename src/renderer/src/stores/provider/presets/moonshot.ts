/*
 * Describes two separate providers of the Kimi and Moonshot models: a coding plan in the Anthropic
 * format and the official service in Chat Completions. Each table is read by `models` against its
 * own list of columns, so a value's position in the row decides which field it fills.
 */
import { LIMITS, models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * `thinking.kimi` switches thinking on in the body and also forces a temperature of 1.
 */
export const moonshotCodingPreset: ProviderPreset = {
  builtinId: 'moonshot-coding',
  name: 'Moonshot（套餐）',
  englishName: 'Moonshot (plan)',
  type: 'anthropic',
  defaultBaseUrl: 'https://api.kimi.com/coding/',
  homepage: 'https://www.kimi.com/code',
  apiKeyUrl: 'https://www.kimi.com/code/console',
  defaultEnabled: true,
  // The plan admits only the coding clients it knows.
  userAgent: 'RooCode/3.48.0',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['kimi-for-coding', 'Kimi for Coding', 262_144, 32_768, true, true, 0.23, 3, thinking.kimi],
  ]),
}

/**
 * The null in the row of `kimi-k2.5` holds the place of `cacheHitPrice`; without it
 * `thinking.kimi` would land in the price column. The null of `moonshot-v1-auto` likewise leaves
 * out `contextLength` and keeps 4096 under `maxOutputTokens`.
 */
export const moonshotPreset: ProviderPreset = {
  builtinId: 'moonshot',
  name: 'Moonshot（官方）',
  englishName: 'Moonshot',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.moonshot.cn/v1',
  homepage: 'https://www.moonshot.cn',
  apiKeyUrl: 'https://platform.moonshot.cn/console/api-keys',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'cacheHitPrice', 'thinkingConfig'], [
    ['kimi-k2.5',        'Kimi K2.5',        262_144, 32_768,  true, true, 0.23,   3, null, thinking.kimi],
    ['kimi-k2-thinking', 'Kimi K2 Thinking', 131_072,   8192, false, true, 0.47,   2],
    ['moonshot-v1-auto', 'Moonshot v1 Auto',    null,   4096, false, true,  0.6, 2.5, 0.15],
    ['moonshot-v1-8k',   'Moonshot v1 8K',      8192,   4096, false, true,  0.2,   2, 0.05],
    ['moonshot-v1-32k',  'Moonshot v1 32K',   32_000,   4096, false, true,    1,   3, 0.25],
    ['moonshot-v1-128k', 'Moonshot v1 128K', 128_000,   4096, false, true,    2,   5,  0.5],
  ]),
}
