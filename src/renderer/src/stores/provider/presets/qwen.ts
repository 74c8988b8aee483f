/*
 * Describes two providers from one vendor: a plan in the Anthropic format that also serves models
 * of other families, and the official service in Chat Completions. Both tables go through
 * `models`, the plan's without columns and the official one's with limits, prices and thinking.
 */
import { LIMITS, models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * No limits or prices are given here; function calls are the one ability stated, for all rows
 * alike. The icon comes from each id, so `glm-5` still gets "chatglm".
 */
export const qwenCodingPreset: ProviderPreset = {
  builtinId: 'qwen-coding',
  name: '通义千问（套餐）',
  englishName: 'Qwen (plan)',
  type: 'anthropic',
  defaultBaseUrl: 'https://coding.dashscope.aliyuncs.com/apps/anthropic',
  homepage: 'https://www.aliyun.com/benefit/scene/codingplan',
  apiKeyUrl: 'https://bailian.console.aliyun.com/?tab=model#/efm/coding_plan',
  defaultEnabled: true,
  // biome-ignore format: a table reads by its columns
  defaultModels: models([], [
    ['qwen3.5-plus',         'Qwen3.5 Plus'],
    ['qwen3-coder-next',     'Qwen3 Coder Next'],
    ['qwen3-coder-plus',     'Qwen3 Coder Plus'],
    ['qwen3-max-2026-01-23', 'Qwen3 Max 2026-01-23'],
    ['kimi-k2.5',            'Kimi K2.5'],
    ['glm-5',                'GLM 5'],
    ['glm-4.7',              'GLM 4.7'],
    ['MiniMax-M2.5',         'MiniMax M2.5'],
  ], { supportsFunctionCall: true }),
}

/**
 * A price of 0 is kept as a price, since `models` drops only null and undefined: `qwen-flash`
 * costs nothing, whereas a null would leave its price absent.
 */
export const qwenPreset: ProviderPreset = {
  builtinId: 'qwen',
  name: '通义千问（官方）',
  englishName: 'Qwen',
  type: 'openai-chat',
  defaultBaseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
  homepage: 'https://www.aliyun.com/product/bailian',
  apiKeyUrl: 'https://bailian.console.aliyun.com/?tab=model#/api-key',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['qwen3-max',  'Qwen3 Max',           262_144, 32_768, false, true, 1.2,   6, thinking.qwen],
    ['qwen-plus',  'Qwen Plus (Qwen3)', 1_000_000, 32_768, false, true, 0.4, 1.2, thinking.qwen],
    ['qwen-max',   'Qwen Max',             32_768,   8192, false, true, 1.6, 6.4],
    ['qwen-flash', 'Qwen Flash',        1_000_000, 32_768, false, true,   0,   0, thinking.qwen],
  ]),
}
