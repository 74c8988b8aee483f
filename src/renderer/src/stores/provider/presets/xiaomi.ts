/*
 * Describes Xiaomi's service as a Chat Completions provider with a single model, built by
 * `models`.
 */
import { LIMITS, models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * `thinking.mimo` has body fields for both states, so thinking can be switched off explicitly as
 * well as on.
 */
export const xiaomiPreset: ProviderPreset = {
  builtinId: 'xiaomi',
  name: '小米',
  englishName: 'Xiaomi',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.xiaomimimo.com/v1',
  homepage: 'https://mimo.xiaomi.com',
  apiKeyUrl: 'https://platform.xiaomimimo.com/#/console/api-keys',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['mimo-v2-flash', 'MiMo V2 Flash', 262_144, 131_072, false, true, 0.09, 0.29, thinking.mimo],
  ]),
}
