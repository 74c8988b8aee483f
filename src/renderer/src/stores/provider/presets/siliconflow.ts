/*
 * Describes a service that hosts models of many vendors behind one address, all in the Chat
 * Completions format. Its ids carry the vendor in front of a slash, and `models` derives both the
 * record and its icon from such a row.
 */
import { LIMITS, models, PRICES } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * The whole id is searched for a family, and the first match in `ICONS` counts:
 * "moonshotai/Kimi-K2.5" gets "kimi", because that pattern stands before "moonshot", and
 * "openai/gpt-oss-20b" is recognized by its prefix, as it does not begin with "gpt-". The DeepSeek
 * and Qwen rows end with `thinking.qwen`, which puts `enable_thinking` into the body and sets
 * `supportsThinking`; the others stop after the prices and get neither. A false under
 * `supportsVision` is still written to the record, since only null and undefined are left out.
 */
export const siliconflowPreset: ProviderPreset = {
  builtinId: 'siliconflow',
  name: '硅基流动',
  englishName: 'SiliconFlow',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.siliconflow.cn/v1',
  homepage: 'https://siliconflow.cn',
  apiKeyUrl: 'https://cloud.siliconflow.cn/account/ak',
  // biome-ignore format: a table reads by its columns
  defaultModels: models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['deepseek-ai/DeepSeek-V3.2',          'DeepSeek V3.2',          164_000,   8192, false, true,  0.27, 0.42, thinking.qwen],
    ['deepseek-ai/DeepSeek-V3.1',          'DeepSeek V3.1',          164_000,   8192, false, true,  0.27,    1, thinking.qwen],
    ['deepseek-ai/DeepSeek-V3.1-Terminus', 'DeepSeek V3.1 Terminus', 164_000,   8192, false, true,  0.27,    1, thinking.qwen],
    ['Qwen/Qwen3-235B-A22B',               'Qwen3 235B',             131_072, 32_768, false, true, 0.455, 1.82, thinking.qwen],
    ['Qwen/Qwen3-30B-A3B',                 'Qwen3 30B-A3B',          131_072, 32_768, false, true,  0.08, 0.28, thinking.qwen],
    ['Qwen/Qwen3-8B',                      'Qwen3 8B',               131_072, 32_768, false, true,  0.05,  0.4, thinking.qwen],
    ['THUDM/GLM-4.5-Air',                  'GLM-4.5 Air',            131_072,   8192, false, true,  0.14, 0.86],
    ['THUDM/GLM-4-32B-0414',               'GLM-4 32B',               32_768,   8192, false, true,  0.27, 0.27],
    ['moonshotai/Kimi-K2.5',               'Kimi K2.5',              262_144,   8192,  true, true,  0.23,    3],
    ['moonshotai/Kimi-K2-Instruct',        'Kimi K2 Instruct',       131_072,   8192, false, true,  0.58, 2.29],
    ['moonshotai/Kimi-Dev-72B',            'Kimi Dev 72B',           131_072,   8192, false, true,  0.29, 1.15],
    ['MiniMaxAI/MiniMax-M2.1',             'MiniMax M2.1',           196_608, 16_384, false, true,  0.29,  1.2],
    ['MiniMaxAI/MiniMax-M2',               'MiniMax M2',             196_608, 16_384, false, true,   0.3,  1.2],
    ['MiniMaxAI/MiniMax-M1-80k',           'MiniMax M1 80K',         131_072, 16_384, false, true,  0.55,  2.2],
    ['openai/gpt-oss-120b',                'GPT-OSS 120B',           131_072, 16_384, false, true, 0.039, 0.19],
    ['openai/gpt-oss-20b',                 'GPT-OSS 20B',            131_072, 16_384, false, true,  0.03, 0.14],
    ['baidu/ERNIE-4.5-300B-A47B',          'ERNIE 4.5 300B',         131_072,   8192, false, true,  0.28,  1.1],
    ['tencent/Hunyuan-A13B-Instruct',      'Hunyuan A13B',           131_072,   8192, false, true,  0.14, 0.57],
  ]),
}
