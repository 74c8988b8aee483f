import { ALL_COLUMNS, models } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

export const deepseekPreset: ProviderPreset = {
  builtinId: 'deepseek',
  name: 'DeepSeek',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.deepseek.com/v1',
  homepage: 'https://www.deepseek.com',
  apiKeyUrl: 'https://platform.deepseek.com/api_keys',
  // biome-ignore format: a table reads by its columns
  defaultModels: models(ALL_COLUMNS, [
    ['deepseek-chat',     'DeepSeek V3.2 (Chat)',     128_000,   8192, false,  true, 0.26, 0.38, 0.26, 0.026, thinking.qwen],
    ['deepseek-reasoner', 'DeepSeek V3.2 (Reasoner)', 128_000, 64_000, false, false,  0.7,  2.5,  0.7,  0.07],
  ]),
}
