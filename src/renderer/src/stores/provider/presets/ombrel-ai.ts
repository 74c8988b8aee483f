/*
 * Assembles one catalogue from several sources: tables of its own, records picked from OpenAI's
 * list, and Anthropic's models. The provider itself speaks Chat Completions, so a model in another
 * format has to say so in its `type`: the picked Responses models bring theirs along, and the
 * Anthropic ones get it while they are copied. The GPT-5 family is prepared first, with changed
 * names and a few changed fields, and then spread into the list. The default model has to be an id
 * from this list.
 */
import type { ModelRecord } from '../records.ts'
import { anthropicModels } from './anthropic.ts'
import { ALL_COLUMNS, LIMITS, models, PRICES, pick } from './models.ts'
import { openaiModels, SUMMARY_AND_CACHES, withoutHyphen } from './openai.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

/**
 * Fields in which this relay departs from OpenAI's own records, by model id. For `gpt-5.1` the
 * choice of efforts shrinks from "none" to "xhigh" down to "minimal" to "high"; `gpt-5.2` loses
 * "none", gains "minimal", and asks for detailed summaries. Both entries keep to efforts made for
 * the Responses format, which the picked records speak.
 */
const DIFFERENCES: Record<string, Partial<ModelRecord>> = {
  'gpt-5.1': { thinkingConfig: thinking.gpt5 },
  'gpt-5.2': { thinkingConfig: thinking.codex, ...SUMMARY_AND_CACHES },
}

/**
 * `pick` returns the records in the order of these ids, not in that of the catalogue, and silently
 * skips an id it does not find, so a typing error costs a model. The copy is needed because the
 * records are shared with OpenAI's preset. The differences come last in order to win; an id
 * without an entry spreads undefined, which adds nothing. Thus "GPT-5.2" becomes "GPT 5.2" and
 * takes the `codex` efforts.
 */
const gpt5Models = pick(
  openaiModels,
  'gpt-5',
  'gpt-5.1',
  'gpt-5.2',
  'gpt-5-codex',
  'gpt-5.1-codex',
  'gpt-5.1-codex-max',
  'gpt-5.1-codex-mini',
  'gpt-5.2-codex',
  'gpt-5.3-codex',
  'gpt-5-pro',
  'gpt-5.2-pro',
  'gpt-5.3-codex-spark',
).map((model) => ({ ...withoutHyphen(model), ...DIFFERENCES[model.id] }))

// biome-ignore format: a table reads by its columns
const ombrelAiModels: ModelRecord[] = [
  ...models([...LIMITS, ...PRICES, 'thinkingConfig'], [
    ['mimo-v2-flash', 'Mimo V2 Flash', 262_144, 131_072, false, true, 0.09, 0.29, thinking.mimo],
  ]),
  ...pick(openaiModels, 'gpt-4o', 'gpt-4o-mini'),
  ...models(ALL_COLUMNS, [
    ['o1',      'o1',      200_000, 100_000,  true, true,  15,  60,   15,  7.5, thinking.oSeries],
    ['o1-pro',  'o1 Pro',  200_000, 100_000,  true, true, 150, 600, null, null, thinking.oSeries],
    ['o1-mini', 'o1 Mini', 200_000, 100_000, false, true, 1.1, 4.4,  1.1, 0.55, thinking.oSeries],
  ]),
  ...pick(openaiModels, 'o3-mini'),
  ...models(ALL_COLUMNS, [
    ['o3-pro', 'o3 Pro', 200_000, 100_000, false, true, 20, 80, null, null, thinking.oSeries],
  ]),
  ...pick(openaiModels, 'o4-mini', 'gpt-4.1', 'gpt-4.1-mini', 'gpt-4.1-nano'),
  ...pick(openaiModels, 'gpt-5-chat', 'gpt-5.1-chat', 'gpt-5.2-chat'),
  ...gpt5Models,
  ...pick(openaiModels, 'gpt-4o-transcribe', 'gpt-4o-mini-transcribe'),
  ...models(ALL_COLUMNS, [
    ['MiniMax-M2.1',           'MiniMax M2.1',             196_608, 16_384, false, true, 0.27, 0.95, null,  0.03],
    ['MiniMax-M2.1-lightning', 'MiniMax M2.1 Lightning',   196_608, 16_384, false, true, 0.14, 0.48],
    ['MiniMax-M2.5',           'MiniMax M2.5',             196_608, 16_384, false, true,  0.3,  1.1, null,  0.03],
    ['deepseek-v3.2',          'DeepSeek V3.2',            163_840,   8192, false, true, 0.26, 0.38, 0.26, 0.026, thinking.qwen],
    ['kimi-k2.5',              'Kimi K2.5',                262_144, 32_768,  true, true, 0.23,    3, null, 0.023, thinking.kimi],
    ['gemini-3-flash-preview', 'Gemini 3 Flash Preview', 1_048_576, 65_536,  true, true,  0.5,    3, null,  null, thinking.gemini],
    ['gemini-3-pro-preview',   'Gemini 3 Pro Preview',   1_048_576, 65_536,  true, true,    2,   12, null,  null, thinking.gemini],
    ['gemini-3.1-pro-preview', 'Gemini 3.1 Pro Preview', 1_048_576, 65_536,  true, true,    2,   12, null,  null, thinking.gemini],
    ['glm-4.5',                'GLM 4.5',                1_048_576,   8192, false, true, 0.07, 0.28],
    ['glm-4.7',                'GLM 4.7',                1_048_576,   8192, false, true, 0.38,  1.7],
    ['glm-4.7-flash',          'GLM 4.7 Flash',            202_752,   8192, false, true, 0.14, 0.56],
    ['glm-5',                  'GLM 5',                    202_752,   8192, false, true, 0.14, 0.56],
  ]),
  ...anthropicModels.map((model) => ({ ...model, type: 'anthropic' as const })),
]

/**
 * A relay that serves several vendors' models behind one address, each in its own wire format. Its address
 * is for the user to enter: no public one is known, and keys must not go to whoever registers a guessed
 * name. ".example" never resolves.
 */
export const ombrelAiPreset: ProviderPreset = {
  builtinId: 'ombrel-ai',
  name: 'Ombrel AI',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.ombrel.example/v1',
  homepage: 'https://ombrel.example',
  apiKeyUrl: 'https://ombrel.example/keys',
  defaultEnabled: true,
  defaultModel: 'mimo-v2-flash',
  defaultModels: ombrelAiModels,
}
