import { models } from './models.ts'
import type { ProviderPreset } from './preset.ts'

export const baiduCodingPreset: ProviderPreset = {
  builtinId: 'baidu-coding',
  name: '百度智能云（套餐）',
  englishName: 'Baidu AI Cloud (plan)',
  type: 'anthropic',
  defaultBaseUrl: 'https://qianfan.baidubce.com/anthropic/coding',
  homepage: 'https://cloud.baidu.com/product/codingplan.html',
  apiKeyUrl: 'https://console.bce.baidu.com/qianfan/resource/subscribe',
  defaultEnabled: true,
  // biome-ignore format: a table reads by its columns
  defaultModels: models(['contextLength', 'maxOutputTokens'], [
    ['qianfan-code-latest', 'Qianfan Code Latest（DeepSeek-V3.2 / GLM-4.7 / Kimi-K2.5 / MiniMax-M2.1）', 98_304, 65_536],
  ], { supportsFunctionCall: true }),
}

export const baiduPreset: ProviderPreset = {
  builtinId: 'baidu',
  name: '百度智能云（官方）',
  englishName: 'Baidu AI Cloud',
  type: 'openai-chat',
  defaultBaseUrl: 'https://qianfan.baidubce.com/v2',
  homepage: 'https://cloud.baidu.com/product-s/qianfan_home',
  apiKeyUrl: 'https://console.bce.baidu.com/iam/#/iam/apikey/list',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([], [
    ['deepseek-v3.2', 'DeepSeek V3.2'],
    ['glm-4.7',       'GLM 4.7'],
    ['kimi-k2.5',     'Kimi K2.5'],
    ['MiniMax-M2.1',  'MiniMax M2.1'],
  ], { supportsFunctionCall: true }),
}
