/*
 * Describes two ways to reach the same vendor, a plan and the official service, which share the
 * address and the Anthropic format. Their model tables both pass through `models` with the same
 * common fields; only the official one has price columns.
 */
import { models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'

/**
 * `models` lays these under the columns of a row, so a column of the same name would win over
 * them.
 */
const COMMON = { contextLength: 204_800, supportsFunctionCall: true }

/**
 * With no columns, a row is only an id and a name, and the records carry no prices.
 */
export const minimaxCodingPreset: ProviderPreset = {
  builtinId: 'minimax-coding',
  name: 'MiniMax（套餐）',
  englishName: 'MiniMax (plan)',
  type: 'anthropic',
  defaultBaseUrl: 'https://api.minimaxi.com/anthropic',
  homepage: 'https://platform.minimaxi.com/subscribe/coding-plan',
  apiKeyUrl: 'https://platform.minimaxi.com/user-center/payment/coding-plan',
  defaultEnabled: true,
  // biome-ignore format: a table reads by its columns
  defaultModels: models([], [
    ['MiniMax-M2.5',           'MiniMax M2.5'],
    ['MiniMax-M2.5-highspeed', 'MiniMax M2.5 Highspeed'],
    ['MiniMax-M2.1',           'MiniMax M2.1'],
    ['MiniMax-M2',             'MiniMax M2'],
  ], COMMON),
}

/**
 * The highspeed rows stop after the name, which leaves their prices absent rather than 0.
 */
export const minimaxPreset: ProviderPreset = {
  builtinId: 'minimax',
  name: 'MiniMax（官方）',
  englishName: 'MiniMax',
  type: 'anthropic',
  defaultBaseUrl: 'https://api.minimaxi.com/anthropic',
  homepage: 'https://www.minimaxi.com',
  apiKeyUrl: 'https://platform.minimaxi.com/user-center/basic-information/interface-key',
  // biome-ignore format: a table reads by its columns
  defaultModels: models(PRICES, [
    ['MiniMax-M2.5',           'MiniMax M2.5',             0.3,  1.1],
    ['MiniMax-M2.5-highspeed', 'MiniMax M2.5 Highspeed'],
    ['MiniMax-M2.1',           'MiniMax M2.1',            0.27, 0.95],
    ['MiniMax-M2.1-highspeed', 'MiniMax M2.1 Highspeed'],
    ['MiniMax-M2',             'MiniMax M2',             0.255,    1],
  ], COMMON),
}
