import { LIMITS, models } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

export const bigmodelCodingPreset: ProviderPreset = {
  builtinId: 'bigmodel-coding',
  name: '智谱AI（套餐）',
  englishName: 'Zhipu AI (plan)',
  type: 'openai-chat',
  defaultBaseUrl: 'https://open.bigmodel.cn/api/coding/paas/v4',
  earlierBaseUrls: ['https://open.bigmodel.cn/api', 'https://open.bigmodel.cn/api/anthropic'],
  fixed: ['type'],
  homepage: 'https://bigmodel.cn/glm-coding',
  apiKeyUrl: 'https://bigmodel.cn/usercenter/proj-mgmt/apikeys',
  defaultEnabled: true,
  // biome-ignore format: a table reads by its columns
  defaultModels: models(['thinkingConfig'], [
    ['glm-5',       'GLM-5 (Max/Pro)', thinking.glm],
    ['glm-4.7',     'GLM-4.7'],
    ['glm-4.5-air', 'GLM-4.5 Air'],
  ], { icon: 'bigmodel', supportsFunctionCall: true }),
}

export const bigmodelPreset: ProviderPreset = {
  builtinId: 'bigmodel',
  name: '智谱AI（官方）',
  englishName: 'Zhipu AI',
  type: 'openai-chat',
  defaultBaseUrl: 'https://open.bigmodel.cn/api/paas/v4',
  homepage: 'https://bigmodel.cn',
  apiKeyUrl: 'https://bigmodel.cn/usercenter/proj-mgmt/apikeys',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, 'thinkingConfig'], [
    ['glm-5',              'GLM-5',                     128_000, 32_768, false, true, thinking.glm],
    ['glm-4.7',            'GLM-4.7',                   128_000,   8192, false, true, thinking.glm],
    ['glm-4.6',            'GLM-4.6',                   200_000,   8192, false, true, thinking.glm],
    ['glm-4.5',            'GLM-4.5',                   128_000,   8192, false, true, thinking.glm],
    ['glm-4.5v',           'GLM-4.5V',                  128_000,   8192,  true, true, thinking.glm],
    ['glm-4.6v',           'GLM-4.6V',                  128_000,   8192,  true, true, thinking.glm],
    ['glm-4.1v-thinking',  'GLM-4.1V Thinking',         128_000,   8192,  true, true, thinking.glm],
    ['glm-4-plus',         'GLM-4 Plus',                128_000,   8192, false, true],
    ['glm-4-air',          'GLM-4 Air',                 128_000,   8192, false, true],
    ['glm-4-air-250414',   'GLM-4 Air 250414',          128_000,   8192, false, true],
    ['glm-4-airx',         'GLM-4 AirX',                128_000,   8192, false, true],
    ['glm-4-flashx',       'GLM-4 FlashX',              128_000,   8192, false, true],
    ['glm-4-flash',        'GLM-4 Flash',               128_000,   8192, false, true],
    ['glm-4-flash-250414', 'GLM-4 Flash 250414 (Free)', 128_000,   8192, false, true],
    ['glm-z1-airx',        'GLM-Z1 AirX (极速版)',         128_000,   8192, false, true],
    ['glm-z1-air',         'GLM-Z1 Air (高性价比版)',        128_000,   8192, false, true],
    ['glm-z1-flash',       'GLM-Z1 Flash (免费版)',        128_000,   8192, false, true],
  ], { icon: 'bigmodel' }),
}
